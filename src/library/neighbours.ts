import { createSeams } from '@/common/seams';
import type { RecipeServices } from './recipes/records';

interface LibraryNeighbours {
  /** Without them the window has no pane for recipes, and the dialogs don't offer to save one. */
  recipes: RecipeServices | null;
}

export const { neighbours: libraryNeighbours, connect: connectLibrary } = createSeams<LibraryNeighbours>(
  'library',
  { recipes: null },
);
