import type { NodeWorkKind } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { type ComicScope, patchFromScope, scopeComic } from '../../project/chapters';
import { readComic } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import { keepStory } from '../setup/storyField';

export interface RewriteOutcome {
  scope: ComicScope;
  text: string;
}

/** A rewritten story whose text isn't on screen when it comes. The user can have back what it replaces. */
export const rewriteWork: NodeWorkKind<RewriteOutcome> = {
  ...comicWork<RewriteOutcome>({
    name: 'comic.rewrite',
    merge: (comic, { scope, text }) =>
      patchFromScope(comic, scope, ({ meta }) => ({ meta: { ...meta, sourceText: text } })),
  }),
  onLanded(nodeId, before, { scope }) {
    const { sourceText = '' } = scopeComic(readComic(before), scope).meta;
    keepStory(currentProject()?.id ?? '', nodeId, scope, sourceText);
  },
};
