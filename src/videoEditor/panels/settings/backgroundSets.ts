export const COLOR_PRESETS: readonly string[] = [
  ...['#000000', '#1c1c1e', '#3a3a3c', '#808080', '#d1d1d6', '#ffffff', '#f5efe0', '#e8d5b7'],
  ...['#0f172a', '#1e3a5f', '#134e4a', '#3b0764', '#7f1d1d', '#ef4444', '#f97316', '#facc15'],
  ...['#22c55e', '#06b6d4', '#3b82f6', '#8b5cf6', '#ec4899', '#00b140', '#0047bb'],
];

/** Patterns are made of linear and radial gradients: the picture can't paint others. */
const patterns = [
  'radial-gradient(circle at 50% 50%, #3f3f46 0%, #09090b 100%)',
  'radial-gradient(ellipse at 50% 0%, #1e40af 0%, #020617 75%)',
  'radial-gradient(ellipse at 50% 100%, #b45309 0%, #0c0a09 75%)',
  'radial-gradient(ellipse at 50% 100%, #0f766e 0%, #020617 75%)',
  'radial-gradient(circle at 50% 40%, #ffffff 0%, #d4d4d8 100%)',
  'radial-gradient(ellipse at 50% 100%, #fdba74 0%, #fff7ed 75%)',
  'radial-gradient(circle at 20% 20%, rgba(139, 92, 246, 0.7), rgba(139, 92, 246, 0) 60%), radial-gradient(circle at 80% 80%, rgba(6, 182, 212, 0.7), rgba(6, 182, 212, 0) 60%), linear-gradient(#0b1020, #0b1020)',
  'radial-gradient(circle at 15% 85%, rgba(244, 114, 182, 0.6), rgba(244, 114, 182, 0) 60%), radial-gradient(circle at 85% 15%, rgba(125, 211, 252, 0.8), rgba(125, 211, 252, 0) 60%), linear-gradient(#fdf4ff, #fdf4ff)',
  'linear-gradient(to bottom, #1e1b4b 0%, #9d174d 60%, #fb923c 100%)',
  'linear-gradient(to bottom, #e4e4e7 0%, #fafafa 68%, #d4d4d8 70%, #f4f4f5 100%)',
  'linear-gradient(135deg, #18181b 0%, #18181b 50%, #27272a 50%, #27272a 100%)',
  'linear-gradient(to right, #fde68a 0%, #fde68a 33%, #fca5a5 33%, #fca5a5 67%, #93c5fd 67%, #93c5fd 100%)',
];

const gradients = [
  'linear-gradient(to right, #22d3ee, #0ea5e9, #0284c7)',
  'linear-gradient(to right, #bfdbfe, #a5f3fc)',
  'linear-gradient(to right, #e9d5ff, #d8b4fe, #c084fc)',
  'linear-gradient(to right, #c4b5fd, #a78bfa, #8b5cf6)',
  'linear-gradient(to right, #93c5fd, #60a5fa, #3b82f6)',
  'linear-gradient(to right, #6ee7b7, #34d399, #10b981)',
  'linear-gradient(to right, #d1fae5, #a7f3d0, #6ee7b7)',
  'linear-gradient(to right, #fca5a5, #f87171, #ef4444)',
  'linear-gradient(to right, #fde68a, #fbbf24, #f59e0b)',
  'linear-gradient(to right, #fbcfe8, #f9a8d4, #f472b6)',
  'radial-gradient(circle at bottom left, #ff00ff, #00ffff)',
];

export const BACKGROUND_SETS = [
  { id: 'colors', title: '颜色', backgrounds: COLOR_PRESETS },
  { id: 'pattern-craft', title: '图案（Pattern craft）', backgrounds: patterns },
  { id: 'syntax-ui', title: '渐变（Syntax UI）', backgrounds: gradients },
];
