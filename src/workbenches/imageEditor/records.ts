import type { PixelSize } from '@/storage/media/naturalSize';

export type EditorTool =
  'move' | 'brush' | 'rect' | 'circle' | 'arrow' | 'text' | 'mosaic' | 'crop' | 'resize';

export interface EditorStyle {
  strokeColor: string;
  fillColor: string;
  strokeWidth: number;
}

/** The edited picture, at full size and as the editor shows it. */
export interface BaseSource extends PixelSize {
  blob: Blob;
  picture: HTMLCanvasElement;
}

export type ObjectKind = 'mannequin' | 'text' | 'shape' | 'line';

/** The selected object's values for the panel. Lengths are in pixels of the source. */
export interface SelectedObject {
  kind: ObjectKind;
  angle: number;
  x: number;
  y: number;
  width: number;
  height: number;
  mannequinColor?: string;
}

export interface EditorState extends EditorStyle {
  tool: EditorTool;
  mosaicBlockSize: number;
  /** The aspect ratio of the crop frame; 0 for a free one. */
  selectedRatio: number;
  selected?: SelectedObject;
  sourceSize: PixelSize;
  /** The size of the exported picture; null for the source's own. */
  exportSize: PixelSize | null;
  zoomMode: 'fit' | 'x2';
  zoom: number;
  /** The position in the history, from 0, and its length. */
  step: number;
  steps: number;
  isEdited: boolean;
  /** The name of a command under way. No other command runs meanwhile. */
  busy?: string;
}
