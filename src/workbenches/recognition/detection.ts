import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { LentPicture } from '@/storage/media/pixels/lentPicture';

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

export type DetectedKind = 'faces' | 'objects';

/** Without a search the detector only loads. */
export interface DetectionRequest {
  find: DetectedKind;
  search?: { picture: LentPicture; windows: FractionRect[] };
}

/** The models look at less; a larger picture costs time and finds nothing more. */
export const searchEdge = 512;

/** What was found in each window, in that window's fractions. */
export type DetectionResult = (DetectedFace | DetectedObject)[][];

/** In the text of the error when the detector itself is missing. */
export const notLoaded = 'could not be loaded';
