/*
 * Joins the overlays of the active guide and the bookmark notes into one list to draw and one list
 * of switches. The settings store holds what is visible, and its setter is handed on as it is, so
 * a switch writes to the store that this hook reads.
 */
import {
  BOOKMARK_NOTES_OVERLAY,
  buildBookmarkNotesOverlay,
} from '../../timeline/tools/bookmarks/bookmarkNotes';
import { buildGuideOverlay } from '../guides/platformGuides';
import { usePreviewSettingsStore } from '../previewSettingsStore';
import type { PreviewOverlaySpec, PreviewOverlays } from './records';

/** Joins what each feature draws over the preview. */
export function usePreviewOverlays(): PreviewOverlays {
  const activeGuide = usePreviewSettingsStore(state => state.activeGuide);
  const overlays = usePreviewSettingsStore(state => state.overlays);
  const onOverlayVisibilityChange = usePreviewSettingsStore(state => state.setOverlayVisibility);
  // An overlay that was never switched counts as on, while a stored false is kept.
  const isOn = (id: string) => overlays[id] ?? true;
  const sources: PreviewOverlaySpec[] = [
    buildGuideOverlay(activeGuide),
    buildBookmarkNotesOverlay({ isVisible: isOn(BOOKMARK_NOTES_OVERLAY.id) }),
  ];
  return {
    overlayControls: sources
      .flatMap(({ definitions }) => definitions)
      .map(({ id, label }) => ({ id, label, isVisible: isOn(id) })),
    overlayInstances: sources.flatMap(({ instances }) => instances),
    onOverlayVisibilityChange,
  };
}
