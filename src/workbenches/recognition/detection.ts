import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { LentPicture } from '@/storage/media/pixels/lentPicture';

/** Something that was found in a picture. All positions are fractions of the picture. */
export interface Detection {
  box: FractionRect;
  /** The certainty, from 0 to 1. */
  score: number;
}

export interface DetectedFace extends Detection {
  noseTipX?: number;
}

export interface DetectedObject extends Detection {
  /** The detector's English word for the object. */
  label: string;
}

export type DetectedKind = 'faces' | 'objects';

/** A request to a detector. Without a search it only loads. */
export interface DetectionRequest {
  find: DetectedKind;
  search?: { picture: LentPicture; windows: FractionRect[] };
}

/** The longest edge of a searched picture. The models scale it down further, so a larger one would only cost time. */
export const searchEdge = 512;

/** The results for each window, in fractions of that window. */
export type DetectionResult = (DetectedFace | DetectedObject)[][];

/** A part of the error's text when the detector itself couldn't be loaded. */
export const notLoaded = 'could not be loaded';
