import { type ComicScope, patchFromScope } from '../../project/chapters';
import { comicWork } from '../../project/patch';

/** A rewritten story whose text isn't on screen when it comes. */
export const rewriteWork = comicWork<{ scope: ComicScope; text: string }>({
  name: 'comic.rewrite',
  merge: (comic, { scope, text }) =>
    patchFromScope(comic, scope, ({ meta }) => ({ meta: { ...meta, sourceText: text } })),
});
