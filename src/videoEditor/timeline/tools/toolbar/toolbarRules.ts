import type { EditorCore } from '../../../core/EditorCore';
import { type ElementType, elementEnd, isMediaBacked } from '../../../model/elements';
import { listTracks } from '../../../model/tracks';
import { TRANSFORMABLE_ELEMENT_TYPES } from '../../../params/transformParams';

/** The one selected clip, unless its track is locked. */
export function singleTargetOf({ selection, timeline, media }: EditorCore) {
  const elements = selection.getSelectedElements();
  const [found] = elements.length === 1 ? timeline.getElementsWithTracks({ elements }) : [];
  if (!found || found.track.locked) return null;
  const { trackId, elementId, element } = found;
  const mediaAsset = isMediaBacked(element) ? media.getAsset({ id: element.mediaId }) : undefined;
  return { trackId, elementId, element, mediaAsset };
}

/** Asked on every frame of playback, so it builds no list of clips. */
export function hasElementAtPlayhead({ timeline, playback }: EditorCore): boolean {
  const tracks = timeline.getTracks();
  const time = playback.getCurrentTime();
  if (!tracks) return false;
  return listTracks(tracks).some(
    ({ locked, elements }) =>
      !locked && elements.some(element => element.startTime <= time && time < elementEnd(element)),
  );
}

export function getToolbarActionRules({
  hasSelectedElements,
  hasEditableElements,
  isElementAtPlayhead,
  canEditSelection,
  targetType,
  hasTrimmableSource,
}: {
  hasSelectedElements: boolean;
  /** Whether any of them is on a track that isn't locked. */
  hasEditableElements: boolean;
  isElementAtPlayhead: boolean;
  canEditSelection: boolean;
  /** The type of the single target, which also has the source. */
  targetType: ElementType | undefined;
  hasTrimmableSource: boolean;
}) {
  return {
    canSplit: hasSelectedElements ? hasEditableElements : isElementAtPlayhead,
    canDuplicate: hasEditableElements,
    canDelete: canEditSelection,
    canTransform: targetType !== undefined && TRANSFORMABLE_ELEMENT_TYPES.includes(targetType),
    canReselectRange: hasTrimmableSource,
    canCrop: targetType === 'video' || targetType === 'image',
    canReverse: targetType === 'video',
  };
}
