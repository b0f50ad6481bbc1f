import type { Point } from '@/canvas/model/records';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { LentPicture } from '@/storage/media/pixels/lentPicture';
import type { Mask } from '@/storage/media/pixels/masks';

/** The user's point or box, in fractions of the picture. */
export type CutoutPrompt = { point: Point } | { box: FractionRect };

export interface CutoutRequest {
  picture: ImageBitmap;
  prompt: CutoutPrompt;
  /** The known objects' boxes. Without them, windows of growing size around the point are searched. */
  objects?: FractionRect[];
  /** Searches only the window with this index. */
  guess?: number;
}

/** The request as the worker gets it. */
export interface SentCutoutRequest extends Omit<CutoutRequest, 'picture'> {
  picture: LentPicture;
}

/** One reading of the prompt. */
export interface Cutout {
  /** The mask, in the size of the picture. */
  mask: Mask;
  /** The likelihood of this reading, from 0 to 1. */
  score: number;
  /** Whether the element was found without a known object at its place. */
  isGuess: boolean;
  bbox: FractionRect;
  /** The outline as an SVG path, in thousandths of the picture's sides. */
  outline: string;
  /** A small picture of the element alone, as a data URL. */
  thumb: string;
}
