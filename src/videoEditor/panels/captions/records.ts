import type { TextParams } from '../../text/readText';

export interface CaptionPlacement {
  verticalAlign: 'bottom' | 'middle' | 'top';
  /** Of the picture's width. */
  marginLeftRatio?: number;
  marginRightRatio?: number;
  /** Of its height. */
  marginVerticalRatio?: number;
}

/** What the editor can show of an ASS style. */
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
