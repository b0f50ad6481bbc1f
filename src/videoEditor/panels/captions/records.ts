import type { TextParams } from '../../text/readText';

export interface CaptionPlacement {
  verticalAlign: 'bottom' | 'middle' | 'top';
  /** In fractions of the picture's width. */
  marginLeftRatio?: number;
  marginRightRatio?: number;
  /** In fractions of the picture's height. */
  marginVerticalRatio?: number;
}

/** The part of an ASS style that the editor can show. */
export interface CaptionStyle extends Partial<Omit<TextParams, 'content' | 'fontSize' | 'lineHeight'>> {
  fontSizeRatioOfPlayHeight?: number;
  color?: string;
  placement?: CaptionPlacement;
  background?: { enabled: boolean; color: string };
}

/** Times are in seconds. */
export interface Caption {
  text: string;
  startTime: number;
  duration: number;
  style?: CaptionStyle;
}

export interface SubtitleParseResult {
  captions: Caption[];
  /** Cues that were malformed. */
  skippedCueCount: number;
  warnings: string[];
}
