import type { ComicProject, ComicPromptSet } from '../records';

const bare: ComicPromptSet = { version: null, blocks: [], blocksByKey: {}, styles: [], models: [] };

/** Prompt texts and styles as this comic uses them. Loads with the workbench. */
export const comicPromptSet = (_comic: Pick<ComicProject, 'promptOverrides'>): ComicPromptSet => bare;
