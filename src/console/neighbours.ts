import { createSeams } from '@/common/seams';
import type { PlazaClient } from './options/plaza';

interface ConsoleNeighbours {
  /** The marketplace. Favourites and the sharing of presets show once this is connected, before the console starts. */
  plaza: PlazaClient | null;
  /** Called just before the focus editor is asked to open. The focus chip shows once this function is connected. */
  prepareFocusEditor: (() => void) | null;
}

/** Functions of later rooms that the console needs. */
export const { neighbours: consoleNeighbours, connect: connectConsoleNeighbours } =
  createSeams<ConsoleNeighbours>('console', { plaza: null, prepareFocusEditor: null });
