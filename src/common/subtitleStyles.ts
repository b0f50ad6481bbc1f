/** How subtitles look in a film: what is burnt into it and what previews show. Sizes are pixels of an upright 1080p frame. */
export interface SubtitleStyle {
  id: string;
  name: string;
  /** The height of the characters themselves, not of their line. */
  fontSize: number;
  outline: number;
  /** From the frame's lower edge. */
  marginV: number;
}

export const subtitleStyles: readonly SubtitleStyle[] = [
  { id: 'standard', name: '标准', fontSize: 52, outline: 3, marginV: 260 },
  { id: 'large', name: '大字幕', fontSize: 76, outline: 4, marginV: 300 },
  { id: 'small', name: '小字幕', fontSize: 40, outline: 2, marginV: 200 },
];

/** An unknown style is the usual one. */
export const subtitleStyleOf = (id: string | undefined): SubtitleStyle =>
  subtitleStyles.find(style => style.id === id) ?? (subtitleStyles[0] as SubtitleStyle);

const sideMargin = 70;

/** The style's sizes in a frame of any size. A lying frame has lines as high as an upright one. */
export function subtitleStyleMetrics(
  { fontSize, outline, marginV }: SubtitleStyle,
  { width, height }: { width: number; height: number },
) {
  const scale = Math.min(width, height) / 1080;
  return {
    fontSize: fontSize * scale,
    outline: Math.max(1, outline * scale),
    marginLR: Math.round(sideMargin * scale),
    marginV: Math.round((marginV * height) / 1920),
  };
}
