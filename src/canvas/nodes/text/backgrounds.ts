/** Veils over the node's own surface, so that text stays readable on them in every theme. The first is the default. */
export const textBackgrounds = [
  { key: 'none', value: 'transparent', label: '默认' },
  { key: 'red', value: 'rgb(239 68 68 / 0.22)', label: '红色' },
  { key: 'orange', value: 'rgb(249 115 22 / 0.22)', label: '橙色' },
  { key: 'yellow', value: 'rgb(234 179 8 / 0.24)', label: '黄色' },
  { key: 'green', value: 'rgb(34 197 94 / 0.2)', label: '绿色' },
  { key: 'blue', value: 'rgb(59 130 246 / 0.22)', label: '蓝色' },
  { key: 'purple', value: 'rgb(168 85 247 / 0.22)', label: '紫色' },
] as const;

/** The user's own colour covers the theme's surface, so the text takes whichever of black and white shows on it. */
export function paintOf(backgroundColor: unknown): { backgroundColor?: string; color?: string } {
  if (typeof backgroundColor !== 'string') return {};
  const channels = /^#(\w\w)(\w\w)(\w\w)$/.exec(backgroundColor)?.slice(1);
  if (!channels) return { backgroundColor };
  const [red = 0, green = 0, blue = 0] = channels.map(channel => Number.parseInt(channel, 16));
  return { backgroundColor, color: 0.299 * red + 0.587 * green + 0.114 * blue > 140 ? 'black' : 'white' };
}
