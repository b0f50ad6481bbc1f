export interface CssColor {
  /** "#" and six lower-case hexadecimal digits. */
  hex: string;
  alpha: number;
}

const hexPattern = /^#([0-9a-f]{3}|[0-9a-f]{6})$/i;
const rgbPattern = /^rgba?\(\s*([\d.]+)\s*,\s*([\d.]+)\s*,\s*([\d.]+)\s*(?:,\s*([\d.]+)\s*)?\)$/i;

/** Reads "#rgb", "#rrggbb", "rgb(…)" and "rgba(…)" with commas; every other text is opaque black. */
export function parseCssColor(text: string | undefined): CssColor {
  const color = text?.trim() ?? '';
  const digits = hexPattern.exec(color)?.[1];
  if (digits) {
    const long = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
    return { hex: `#${long.toLowerCase()}`, alpha: 1 };
  }
  const [, red, green, blue, opacity] = rgbPattern.exec(color) ?? [];
  if (blue === undefined) return { hex: '#000000', alpha: 1 };
  const alpha = Number(opacity ?? 1);
  return {
    hex: `#${[red, green, blue].map(channelToHex).join('')}`,
    alpha: Number.isFinite(alpha) ? alpha : 1,
  };
}

function channelToHex(text: string | undefined): string {
  const value = Math.min(255, Math.round(Number(text) || 0));
  return value.toString(16).padStart(2, '0');
}

function channels(hex: string): number[] {
  return [1, 3, 5].map(start => Number.parseInt(hex.slice(start, start + 2), 16));
}

/** The channels as style sheets use them: rgb(var(--brand-rgb) / 0.2). */
export function toTriplet(hex: string): string {
  return channels(hex).join(' ');
}

export function withAlpha(hex: string, alpha: number): string {
  return `rgba(${channels(hex).join(', ')}, ${alpha})`;
}

function luminance(hex: string): number {
  const [red = 0, green = 0, blue = 0] = channels(hex).map(channel => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** From 1 (the same) to 21 (black on white); running text needs 4.5. */
export function contrastRatio(first: string, second: string): number {
  const [dark = 0, light = 0] = [luminance(first), luminance(second)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

/** Near-black or white, whichever reads better on the colour. */
export function textColorOn(hex: string): string {
  return contrastRatio(hex, '#ffffff') >= contrastRatio(hex, '#0a0a0e') ? '#ffffff' : '#0a0a0e';
}
