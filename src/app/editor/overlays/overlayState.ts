import { create } from 'zustand';
import type { EditingImage } from '@/canvas/model/hub/editingImage';
import type { CanvasNode } from '@/canvas/model/records';

/** What has been asked to open above the canvas. A workbench that needs more adds its field here. */
export interface EditorOverlayState {
  editingImage: EditingImage | null;
  showImageEditPicker: boolean;
  lightboxImage: string | null;
  showCollageEditor: boolean;
  collageNodeIds: readonly string[];
  showTTSEditor: boolean;
  showCutEditor: boolean;
  panoramaViewer: { node: CanvasNode; source?: string } | null;
  paramSettings: object | null;
}

/** These work on the nodes of one project, and can't outlive it. */
const closedWorkbenches = {
  editingImage: null,
  showCollageEditor: false,
  collageNodeIds: [],
  showTTSEditor: false,
  panoramaViewer: null,
  paramSettings: null,
} satisfies Partial<EditorOverlayState>;

export const useOverlays = create<EditorOverlayState>(() => ({
  ...closedWorkbenches,
  showCutEditor: false,
  showImageEditPicker: false,
  lightboxImage: null,
}));

export const setOverlays = (change: Partial<EditorOverlayState>) => useOverlays.setState(change);

/** The cut belongs to the project and not to one version of its canvas: an import or export in it goes on. */
export const closeAllOverlays = ({ isSameProject }: { isSameProject: boolean }) =>
  setOverlays({ ...closedWorkbenches, ...(!isSameProject && { showCutEditor: false }) });
