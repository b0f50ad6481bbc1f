import type { EditorCore } from '../core/EditorCore';
import type { ElementRef } from '../model/elements';
import type { KeyframeRef } from '../model/keyframes';

// Something may have been selected before its track was locked. No action changes it.

export function isOnLockedTrack({ timeline }: EditorCore, { trackId }: { trackId: string }): boolean {
  return timeline.getTrackById({ trackId })?.locked === true;
}

export function withoutLocked({ timeline }: EditorCore, elements: readonly ElementRef[]): ElementRef[] {
  return timeline.getElementsWithTracks({ elements }).filter(({ track }) => !track.locked);
}

export function editableElements(editor: EditorCore): ElementRef[] {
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
