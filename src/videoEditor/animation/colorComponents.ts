import { converter, formatHex, formatHex8 } from 'culori';

/** Linear-light sRGB and alpha, each from 0 to 1. Blended one by one, red to green passes yellow and not brown. */
export type ColorComponents = Record<ColorComponentKey, number>;

export const COLOR_COMPONENT_KEYS = ['r', 'g', 'b', 'a'] as const;
export type ColorComponentKey = (typeof COLOR_COMPONENT_KEYS)[number];

const toLinearRgb = converter('lrgb');

export function parseColorComponents(color: string): ColorComponents | null {
  const parsed = toLinearRgb(color);
  return parsed ? { r: parsed.r ?? 0, g: parsed.g ?? 0, b: parsed.b ?? 0, a: parsed.alpha ?? 1 } : null;
}

/** "#rrggbb", or "#rrggbbaa" when it isn't opaque. */
export function formatColorComponents({
  components: { r, g, b, a },
}: {
  components: ColorComponents;
}): string {
  const color = { mode: 'lrgb', r, g, b, alpha: a } as const;
  return a < 1 ? formatHex8(color) : formatHex(color);
}
