import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { currentProject } from '../open/openProject';
import type { SaveCurrentProject } from './saveCurrentProject';

/** Long enough for what comes together to share a save. */
const delayMs = 100;

/** For results and tasks that must not wait for the next change to be saved. */
export function createSaveSoon(save: SaveCurrentProject) {
  let due: { timer: ReturnType<typeof setTimeout>; end(saved?: Promise<unknown>): void } | undefined;
  let ended: Promise<unknown> = Promise.resolve();

  /** Before another project takes the canvas. */
  function saveDue(): void {
    if (!due) return;
    const { timer, end } = due;
    clearTimeout(timer);
    due = undefined;
    const isOpen = currentProject() && !peekCanvasReadonly();
    end(isOpen ? save({ updateProjectListState: false, awaitsCloud: false }) : undefined);
  }

  return {
    /** A later wish doesn't put the save off: under many runs it would never come. Answers when it has ended, well or not. */
    saveSoon(): Promise<unknown> {
      if (!due) {
        ended = new Promise(end => {
          due = { timer: setTimeout(saveDue, delayMs), end };
        });
      }
      return ended;
    },
    saveDue,
  };
}
