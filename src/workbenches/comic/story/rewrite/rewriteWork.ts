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

/** Stores a rewritten story whose text field isn't on screen. The replaced story is kept for the user. */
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
