import type { EditorCore } from '../core/EditorCore';
import type { ElementRef } from '../model/elements';
import type { KeyframeRef } from '../model/keyframes';
import type { ElementWithTrack } from '../model/tracks';
import { toast } from '../ui/toast';

// Something may have been selected before its track was locked. No action changes it.

export function isOnLockedTrack({ timeline }: EditorCore, { trackId }: { trackId: string }): boolean {
  return timeline.getTrackById({ trackId })?.locked === true;
}

/** For a control that gives no sign of a lock beforehand: true on a locked track, and the user is told. */
export function refuseLockedTrack(editor: EditorCore, target: { trackId: string }): boolean {
  const isLocked = isOnLockedTrack(editor, target);
  if (isLocked) toast.warning('轨道已锁定，请先解锁');
  return isLocked;
}

export function withoutLocked({ timeline }: EditorCore, elements: readonly ElementRef[]): ElementWithTrack[] {
  return timeline.getElementsWithTracks({ elements }).filter(({ track }) => !track.locked);
}

export function editableElements(editor: EditorCore): ElementWithTrack[] {
  return withoutLocked(editor, editor.selection.getSelectedElements());
}

export function editableKeyframes(editor: EditorCore): KeyframeRef[] {
  return editor.selection.getSelectedKeyframes().filter(keyframe => !isOnLockedTrack(editor, keyframe));
}

/** Whether the most specific kind of selection holds anything that may be changed. */
export function canEditSelection(editor: EditorCore): boolean {
  const { selection } = editor;
  if (selection.getActiveSelectionKind() === 'keyframes') return editableKeyframes(editor).length > 0;
  const single = selection.getSelectedMaskPointSelection() ?? selection.getSelectedTransition();
  return single ? !isOnLockedTrack(editor, single) : editableElements(editor).length > 0;
}
