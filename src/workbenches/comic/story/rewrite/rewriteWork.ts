import { type ComicScope, patchFromScope } from '../../project/chapters';
import { comicWork } from '../../project/patch';

export interface RewriteOutcome {
  scope: ComicScope;
  text: string;
}

/** A rewritten story whose text isn't on screen when it comes. */
export const rewriteWork = comicWork<RewriteOutcome>({
  name: 'comic.rewrite',
  merge: (comic, { scope, text }) =>
    patchFromScope(comic, scope, ({ meta }) => ({ meta: { ...meta, sourceText: text } })),
});
