import type { Point } from '@/canvas/model/records';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { LentPicture } from '@/storage/media/pixels/lentPicture';
import type { Mask } from '@/storage/media/pixels/masks';

/** What the user has pointed at, in fractions of the picture. */
export type CutoutPrompt = { point: Point } | { box: FractionRect };

export interface CutoutRequest {
  picture: ImageBitmap;
  prompt: CutoutPrompt;
  /** Where things are known to stand. Without this a point is looked at in windows of growing size. */
  objects?: FractionRect[];
  /** Looks in this one of those windows only. */
  guess?: number;
}

/** As the worker gets it. */
export interface SentCutoutRequest extends Omit<CutoutRequest, 'picture'> {
  picture: LentPicture;
}

/** One way to read the prompt. */
export interface Cutout {
  /** As large as the picture. */
  mask: Mask;
  /** 0 to 1. */
  score: number;
  /** It was found without knowing that anything is there. */
  isGuess: boolean;
  bbox: FractionRect;
  /** The outline as an SVG path, in thousandths of the picture's sides. */
  outline: string;
  /** A data URL of the thing on its own. */
  thumb: string;
}
