import { create } from 'zustand';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import type { Size } from '@/canvas/model/records';
import type { ImageEditKind } from '@/canvas/view/results/editedPictures';
import type { DrawingTool } from './drawing/annotations';
import { blankDrawing, type Drawing } from './drawing/drawingHistory';
import type { ContentRect } from './rotation/contentRect';

export interface ImageEditState extends Drawing {
  editMode: ImageEditKind;
  /** The stored original; a blank sheet for a sketch. */
  source: string;
  /** Null while it is read. */
  sourceSize: Size | null;
  saving: boolean;
  /** Tells this editor from one that was opened on the same node before. */
  token: number;

  currentTool: DrawingTool;
  currentColor: string;
  currentWidth: number;
  /** The width at which the picture is drawn on, which is what marks are measured in. */
  displayedWidth: number;

  /** Degrees, clockwise. The picture is mirrored first, then turned. */
  angle: number;
  flipH: boolean;
  flipV: boolean;
  /** Null when the whole picture is content. */
  contentRect: ContentRect | null;

  targetSize: Size;
  lockRatio: boolean;

  /** The quality of the JPEG, from 10 to 100. */
  quality: number;
  /** File sizes; null while they are being measured. */
  sourceBytes: number | 'unknown' | null;
  compressedBytes: number | 'unknown' | null;
}

export const usualQuality = 85;

let lastToken = 0;

export function createImageEditState(
  editMode: ImageEditKind,
  overrides: Partial<ImageEditState>,
): ImageEditState {
  return {
    ...blankDrawing,
    editMode,
    source: '',
    sourceSize: null,
    saving: false,
    token: ++lastToken,
    currentTool: 'pen',
    currentColor: '#ef4444',
    currentWidth: 4,
    displayedWidth: 0,
    angle: 0,
    flipH: false,
    flipV: false,
    contentRect: null,
    targetSize: { width: 0, height: 0 },
    lockRatio: true,
    quality: usualQuality,
    sourceBytes: null,
    compressedBytes: null,
    ...overrides,
  };
}

/** The open editors by node id. A node that leaves the screen is unmounted, and must not take a drawing with it. */
export const imageEditStore = create<Record<string, ImageEditState | undefined>>(() => ({}));

export function closeImageEditors(nodeIds: readonly string[]): void {
  const kept = Object.entries(imageEditStore.getState()).filter(([id]) => !nodeIds.includes(id));
  imageEditStore.setState(Object.fromEntries(kept), true);
}

registerNodeCache({
  // A drawing is as good when its project loads anew.
  mediaCache: true,
  clearAll: () => imageEditStore.setState({}, true),
});
