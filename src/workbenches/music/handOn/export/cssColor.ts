interface Rgba {
  r: number;
  g: number;
  b: number;
  /** From 0 to 1. */
  a: number;
}

const number = String.raw`([\d.]+)`;
const rgbText = new RegExp(
  String.raw`^rgba?\(\s*${number}[\s,]+${number}[\s,]+${number}(?:\s*[,/]\s*${number}(%?))?\s*\)$`,
  'i',
);

/** Reads hash colours, rgb() and rgba(); nothing for any other text. */
export function parseCssColor(text: string): Rgba | undefined {
  const color = text.trim();
  const [, digits] = /^#([\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})$/i.exec(color) ?? [];
  if (digits) {
    const long = digits.length < 6 ? digits.replace(/./g, '$&$&') : digits;
    const pair = (index: number) => Number.parseInt(long.slice(2 * index, 2 * index + 2), 16);
    return { r: pair(0), g: pair(1), b: pair(2), a: long.length === 8 ? pair(3) / 255 : 1 };
  }
  const [, red, green, blue, opacity, percent] = rgbText.exec(color) ?? [];
  if (blue === undefined) return undefined;
  const a = opacity === undefined ? 1 : Number(opacity) / (percent ? 100 : 1);
  const rgba = { r: Number(red), g: Number(green), b: Number(blue), a };
  return Object.values(rgba).every(Number.isFinite) ? rgba : undefined;
}
