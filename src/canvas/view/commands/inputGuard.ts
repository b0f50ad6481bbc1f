import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { focusEditorStore } from '../modes/focusEditor';

/** The canvas takes no keys, drops and pastes while something lies over it or works on one of its nodes. */
export function isCanvasInputSuspended(): boolean {
  return isAnyModalOpen() || focusEditorStore.getState().active;
}
