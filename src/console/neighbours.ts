import { createSeams } from '@/common/seams';

interface ConsoleNeighbours {
  /** Called just before the focus editor is asked to open. The focus chip shows once this is connected. */
  prepareFocusEditor: (() => void) | null;
  /** Runs the lip-sync task in place of the general run, and ends when that has. */
  runLipSync: (() => Promise<void>) | null;
}

/** What the console needs of later rooms. */
export const { neighbours: consoleNeighbours, connect: connectConsoleNeighbours } =
  createSeams<ConsoleNeighbours>('console', { prepareFocusEditor: null, runLipSync: null });
