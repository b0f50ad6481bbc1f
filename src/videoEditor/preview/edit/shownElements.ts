import { isOnLockedTrack } from '../../actions/editableSelection';
import type { EditorCore } from '../../core/EditorCore';
import { useEditor } from '../../core/hooks/useEditor';
import { usePlayheadTime } from '../../core/hooks/usePlayheadTime';
import { type ElementWithBounds, getVisualElementBoundsAtTime } from '../../geometry/elementBounds';
import { type ElementRef, sameElementRef, type VisualElement } from '../../model/elements';
import { elementLocalTime, type MediaTime } from '../../model/time';
import { type ElementTransform, resolveAnimatedTransform, resolveTransform } from '../../render/elementLook';
import { getDisplayedTracks } from '../frame/displayedTracks';

/** The elements that are seen and may be changed, the bottom one first. The cut's very end shows its last frame. */
export function listEditableElements(editor: EditorCore): ElementWithBounds[] {
  const { project, timeline, media } = editor;
  const tracks = getDisplayedTracks(editor);
  const canvasSize = project.getActiveOrNull()?.settings.canvasSize;
  if (!tracks || !canvasSize) return [];
  const currentTime = timeline.getShownFrameTime();
  return getVisualElementBoundsAtTime({
    tracks,
    currentTime,
    canvasSize,
    mediaAssets: media.getAssets(),
  }).filter(shown => !isOnLockedTrack(editor, shown));
}

const shownInputs = (editor: EditorCore) => [
  getDisplayedTracks(editor),
  editor.media.getAssets(),
  editor.project.getActiveOrNull()?.settings,
];

/** The elements of `refs` that can be edited now. Follows the cut and the playhead. */
export function useEditableElements(refs: readonly ElementRef[]): ElementWithBounds[] {
  const editor = useEditor();
  useEditor(shownInputs);
  usePlayheadTime();
  if (refs.length === 0) return [];
  return listEditableElements(editor).filter(shown => refs.some(ref => sameElementRef(ref, shown)));
}

export function transformAt(element: VisualElement, time: MediaTime): ElementTransform {
  const { animations } = element;
  return resolveAnimatedTransform({
    baseTransform: resolveTransform(element),
    animations,
    localTime: elementLocalTime({ element, time }),
  });
}
