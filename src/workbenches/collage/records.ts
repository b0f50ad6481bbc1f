/** A picture that the collage offers. */
export interface CollagePicture {
  id: string;
  /** The node that the picture comes from; missing for a file of the user's own. */
  nodeId?: string;
  /** The address for the list, often that of a thumbnail. */
  url: string;
  sourceUrl: string;
  displayName: string;
  sourceLabel: string;
}

export const gridSizes = [2, 3, 4, 5] as const;
export const gridResolutions = [
  { value: 1920, label: '1080P' },
  { value: 2560, label: '2K' },
  { value: 3840, label: '4K' },
] as const;
export const gridRatios = { '1:1': 1, '4:5': 4 / 5, '16:9': 16 / 9, '9:16': 9 / 16 } as const;
export const frameModes = { none: '无限制', '16:9': '16:9', '9:16': '9:16' } as const;
export const backgrounds = {
  transparent: { label: '透明', color: undefined },
  white: { label: '白', color: '#ffffff' },
  black: { label: '黑', color: '#000000' },
} as const;

/** A picture on the free board. The board's unit is a pixel of the result. */
export interface BoardItem {
  id: string;
  picture: CollagePicture;
  /** The centre of the picture. */
  x: number;
  y: number;
  width: number;
  height: number;
  /** The clockwise rotation about the centre, in degrees. */
  angle: number;
}

/** The content of a collage, which undo restores. Never changed in place. */
export interface Collage {
  background: keyof typeof backgrounds;
  gridSize: number;
  /** The long side of the result. */
  resolution: number;
  ratio: keyof typeof gridRatios;
  /** The cells, row by row. There may be more than the grid shows: see `shownCells`. */
  cells: readonly (CollagePicture | null)[];
  frame: keyof typeof frameModes;
  /** The long side of the frame. */
  frameSize: number;
  /** The pictures on the board, the lowest first. */
  items: readonly BoardItem[];
}

export type CollageLayout = 'grid' | 'free';
