/** The intensity of a blur background that names none. */
export const DEFAULT_BLUR_INTENSITY = 10;

export const BLUR_INTENSITY_PRESETS = [
  { label: '轻度', value: 100 },
  { label: '中度', value: 200 },
  { label: '重度', value: 500 },
] as const;
