import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { currentProject } from '../open/openProject';
import type { SaveCurrentProject } from './saveCurrentProject';

/** Long enough for what comes together to share a save. */
const delayMs = 100;

/** For results and tasks that must not wait for the next change to be saved. */
export function createSaveSoon(save: SaveCurrentProject) {
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Before another project takes the canvas. */
  function saveDue(): void {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    if (currentProject() && !peekCanvasReadonly()) void save({ updateProjectListState: false });
  }

  return {
    // A later wish doesn't put the save off: under many runs it would never come.
    saveSoon(): void {
      timer ??= setTimeout(saveDue, delayMs);
    },
    saveDue,
  };
}
