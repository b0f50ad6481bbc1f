/** The aspect ratios, width by height. */
export const ASPECT_RATIOS = [
  { label: '自由', value: 0 },
  { label: '1:1', value: 1 },
  { label: '16:9', value: 16 / 9 },
  { label: '9:16', value: 9 / 16 },
  { label: '4:3', value: 4 / 3 },
  { label: '3:4', value: 3 / 4 },
  { label: '3:2', value: 1.5 },
  { label: '2:3', value: 2 / 3 },
  { label: '5:4', value: 5 / 4 },
  { label: '4:5', value: 0.8 },
  { label: '21:9', value: 21 / 9 },
];

/** The colours. The panels offer the first six. */
export const COLORS = [
  { value: 'transparent', label: '无' },
  { value: '#000000', label: '黑' },
  { value: '#ffffff', label: '白' },
  { value: '#ef4444', label: '红' },
  { value: '#22c55e', label: '绿' },
  { value: '#3b82f6', label: '蓝' },
  { value: '#eab308', label: '黄' },
  { value: '#a855f7', label: '紫' },
];

export const MANNEQUIN_COLORS = ['#f8fafc', '#67e8f9', '#fda4af', '#fde68a', '#86efac', '#c4b5fd'];
export const DEFAULT_MANNEQUIN_COLOR = '#f8fafc';

/** The longest side at which the picture is shown and drawn on, and that of a long one, which would be too narrow. */
export const MAX_DISPLAY_SIZE = 1920;
export const LONGEST_DISPLAY_SIZE = 8192;

export const MAX_HISTORY = 15;
