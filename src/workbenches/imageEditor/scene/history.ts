import { MAX_HISTORY } from '../constants';
import { type EditorSnapshot, isSameState } from './snapshots';

/** Creates the editor's history of states. */
export function createEditorHistory(most = MAX_HISTORY) {
  let states: EditorSnapshot[] = [];
  let step = -1;
  return {
    get step() {
      return step;
    },
    get steps() {
      return states.length;
    },
    get current() {
      return states[step];
    },
    /** Records a state. Answers false when nothing has changed. */
    record(state: EditorSnapshot): boolean {
      if (isSameState(states[step], state)) return false;
      states = [...states.slice(0, step + 1), state].slice(-most);
      step = states.length - 1;
      return true;
    },
    /** Goes one step back or forward and answers the state there; nothing at either end. */
    go(direction: 'undo' | 'redo'): EditorSnapshot | undefined {
      const target = step + (direction === 'undo' ? -1 : 1);
      const state = states[target];
      if (state) step = target;
      return state;
    },
  };
}
