import { toast } from '@/kit/dialogs/toast';
import type { ComicScope } from '../project/chapters';
import { defaultStyleId } from '../project/comicProject';
import { currentComic, patchComic, patchComicScope } from '../project/patch';
import type { ComicMeta, ComicVoiceoverSettings } from '../records';

/** How long a message about the workbench shows. */
const toastMs = 2200;

export const comicToast = (text: string) => toast.info(text, toastMs);

export const changeComicMeta = (nodeId: string, fields: Partial<ComicMeta>): boolean =>
  patchComic(nodeId, ({ meta }) => ({ meta: { ...meta, ...fields } }));

/** A blank title leaves the old one. */
export function renameComic(nodeId: string, typed: string): void {
  const title = typed.trim();
  if (title && title !== currentComic(nodeId).meta.title) changeComicMeta(nodeId, { title });
}

/** Sets the text of a chapter, or of the short story. */
export const setStoryText = (nodeId: string, scope: ComicScope, sourceText: string): boolean =>
  patchComicScope(nodeId, scope, ({ meta }) => ({ meta: { ...meta, sourceText } }));

export const maxPageCount = 120;

export const setPageCount = (nodeId: string, typed: string | number): boolean =>
  changeComicMeta(nodeId, { pageCount: Math.min(Math.max(Math.trunc(Number(typed)) || 1, 1), maxPageCount) });

/** Gives the comic another style. */
export function switchStyle(nodeId: string, styleId: string, name = styleId): void {
  let isOther = false;
  const isTaken = patchComic(nodeId, comic => {
    isOther = styleId !== (comic.meta.styleId || defaultStyleId);
    if (!isOther) return undefined;
    return { meta: { ...comic.meta, styleId } };
  });
  if (isTaken && isOther) comicToast(`画风已切换：${name}`);
}

export const changeVoiceover = (nodeId: string, fields: Partial<ComicVoiceoverSettings>): boolean =>
  patchComic(nodeId, ({ settings }) => ({
    settings: { ...settings, voiceover: { ...settings.voiceover, ...fields } },
  }));
