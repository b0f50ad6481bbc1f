import { together } from '@/common/together';
import { connectConsoleNeighbours } from '@/console/neighbours';
import { connectLibrary } from '@/library/neighbours';
import { registerNodeWork } from '@/projects/nodeWork';
import { plazaClient } from './publish/plazaClient';
import { submittedNode } from './publish/submittedNode';
import { recipeServices } from './recipes/recipeServices';

/** Gives the console and the library what they need of the marketplace. Call it before the console starts. */
export function startMarket(): () => void {
  return together(
    connectConsoleNeighbours({ plaza: plazaClient }),
    connectLibrary({ recipes: recipeServices }),
    registerNodeWork(submittedNode),
  );
}
