import { converter, formatHex, parse } from 'culori';

/** The widgets' colours are hex digits without "#": six, and two more when the colour isn't opaque. */
export type ColorFormat = 'hex' | 'rgb' | 'hsl' | 'hsv';

export interface Hsv {
  h: number;
  s: number;
  v: number;
}

const toRgb = converter('rgb');
const toHsl = converter('hsl');
const toHsv = converter('hsv');

export function splitAlpha(value: string): { rgb: string; alpha: number } {
  const digits = value.length <= 4 ? value.replace(/./g, '$&$&') : value;
  return {
    rgb: digits.slice(0, 6),
    alpha: digits.length === 8 ? Number.parseInt(digits.slice(6), 16) / 255 : 1,
  };
}

export function joinAlpha(rgb: string, alpha: number): string {
  const byte = Math.round(alpha * 255);
  return byte >= 255 ? rgb : rgb + byte.toString(16).padStart(2, '0');
}

export function hsvOf(rgb: string): Hsv {
  const { h = 0, s = 0, v = 0 } = toHsv(`#${rgb}`) ?? {};
  return { h, s, v };
}

export const rgbOf = (hsv: Hsv) => formatHex({ mode: 'hsv', ...hsv }).slice(1);

/** A grey has no hue and rounding moves any other a little: the bar stays where the user left it. */
export function shownHue({ h, s }: Hsv, keptHue: number): number {
  const distance = Math.abs(h - keptHue);
  return s === 0 || Math.min(distance, 360 - distance) <= 1 ? keptHue : h;
}

export function formatColorValue(digits: string, format: ColorFormat): string {
  const color = parse(`#${digits}`);
  if (format === 'hex' || !color) return digits;
  const percent = (share: number) => `${Math.round(share * 100)}%`;
  if (format === 'rgb') {
    const { r, g, b } = toRgb(color);
    return [r, g, b].map(share => Math.round(share * 255)).join(', ');
  }
  const { h = 0, s } = format === 'hsl' ? toHsl(color) : toHsv(color);
  return [Math.round(h), percent(s), percent(format === 'hsl' ? toHsl(color).l : toHsv(color).v)].join(', ');
}

export function parseColorInput(text: string, format: ColorFormat): string | undefined {
  if (format === 'hex') return /^[\da-f]{3,8}$/i.exec(text.replace('#', ''))?.[0];
  const parts = text
    .split(',')
    .map(part => (format === 'rgb' ? Number.parseInt(part, 10) : Number.parseFloat(part)));
  if (parts.length < 3 || parts.some(Number.isNaN)) return undefined;
  const [first, second, third] = parts as [number, number, number];
  if (format === 'hsv') return rgbOf({ h: first, s: second / 100, v: third / 100 });
  return formatHex(
    format === 'rgb'
      ? { mode: 'rgb', r: first / 255, g: second / 255, b: third / 255 }
      : { mode: 'hsl', h: first, s: second / 100, l: third / 100 },
  ).slice(1);
}

/** Any colour text of CSS. It gets `alpha` unless it has its own. */
export function readAnyColor(text: string, alpha: number): string | undefined {
  const color = parse(text.trim());
  return color && joinAlpha(formatHex(color).slice(1), color.alpha ?? alpha);
}

/** The widgets' form of a stored colour, which may be any of CSS: imported captions bring "rgba(…)" and "transparent". */
export const digitsOf = (color: string) => readAnyColor(color, 1)?.toUpperCase();

/** The value that a typed text stands for. Five or seven digits are no colour. */
export function readTypedColor(text: string, format: ColorFormat, alpha: number): string | undefined {
  const digits = parseColorInput(text.trim(), format);
  if (!digits) return readAnyColor(text, alpha);
  if (digits.length === 5 || digits.length === 7) return undefined;
  const full = digits.length <= 4 ? digits.replace(/./g, '$&$&') : digits;
  return full.length === 8 ? full : joinAlpha(full, alpha);
}
