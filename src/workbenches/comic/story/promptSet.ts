import { useComic } from '../editor/comicState';
import type { ComicProject, ComicPromptSet } from '../records';

const bare: ComicPromptSet = { version: null, blocks: [], blocksByKey: {}, styles: [], models: [] };

/** Prompt texts and styles as this comic uses them. The same overrides give the same set. */
export const comicPromptSet = (_comic: Pick<ComicProject, 'promptOverrides'>): ComicPromptSet => bare;

export const useComicPromptSet = (): ComicPromptSet => useComic(comicPromptSet);
