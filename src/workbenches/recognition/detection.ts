import type { FractionRect } from '@/storage/media/pixels/geometry';

/** Something that was found in a picture; all positions are fractions of that picture. */
export interface Detection {
  box: FractionRect;
  /** 0 to 1. */
  score: number;
}

export interface DetectedFace extends Detection {
  noseTipX?: number;
}

export interface DetectedObject extends Detection {
  /** The detector's English word for it. */
  label: string;
}

export type DetectionRequest = { find: 'faces' | 'objects'; picture: ImageBitmap; windows: FractionRect[] };

/** What was found in each window, in that window's fractions. */
export type DetectionResult = (DetectedFace | DetectedObject)[][];

/** In the text of the error when the detector itself is missing. */
export const notLoaded = 'could not be loaded';
