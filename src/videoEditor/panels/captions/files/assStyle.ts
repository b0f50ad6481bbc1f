import type { CaptionStyle } from '../records';

/** A line of a table, under the lower-case names of its "Format:" line. */
export type AssFields = Partial<Record<string, string>>;

export interface ScriptInfo {
  playResX: number;
  playResY: number;
}

const rounded = (value: number) => Math.round(value * 1000) / 1000;

/** The digits are transparency, blue, green, red. */
export function parseAssColour({ input }: { input?: string }): { cssColor: string; alpha: number } | null {
  const colour = input?.trim();
  if (!colour) return null;
  const digits = colour.replace(/^&?H/i, '').padStart(8, '0').toLowerCase();
  if (!/^[0-9a-f]{8}$/.test(digits)) return null;
  const [clear = '', ...bgr] = digits.match(/../g) ?? [];
  const rgb = bgr.reverse();
  const alpha = 1 - Number.parseInt(clear, 16) / 255;
  const parts = rgb.map(part => Number.parseInt(part, 16)).join(', ');
  return { cssColor: alpha === 1 ? `#${rgb.join('')}` : `rgba(${parts}, ${rounded(alpha)})`, alpha };
}

/** The places of the older SSA format, by the key that ASS has for them. */
const ssaAlignments: Partial<Record<number, string>> = { 5: '7', 6: '8', 7: '9', 9: '4', 10: '5', 11: '6' };

/** SSA writes its colours as decimal numbers without transparency: read as ASS, its white would be a dark green. */
export function fromSsaStyle({ primarycolour, backcolour, alignment, ...fields }: AssFields): AssFields {
  const inHex = (colour = '') =>
    /^\s*-?\d+\s*$/.test(colour) ? `&H${(Number(colour) & 0xffffff).toString(16)}` : colour;
  return {
    ...fields,
    primarycolour: inHex(primarycolour),
    backcolour: inHex(backcolour),
    alignment: ssaAlignments[Number(alignment)] ?? alignment,
  };
}

export function convertAssStyle({
  style: fields,
  scriptInfo: { playResX, playResY },
}: {
  style: AssFields;
  scriptInfo: ScriptInfo;
}) {
  function number(name: string): number | undefined {
    const value = fields[name]?.trim() ? Number(fields[name]) : Number.NaN;
    return Number.isFinite(value) ? value : undefined;
  }
  const share = (name: string, whole: number) =>
    number(name) === undefined ? undefined : Number(number(name)) / whole;
  const either = <Word extends string>(name: string, yes: Word, no: Word) =>
    number(name) === undefined ? undefined : number(name) ? yes : no;

  // Places are numbered as on a number pad: 1 is bottom left, 9 top right.
  const key = Math.round(number('alignment') ?? 2);
  const place = (key >= 1 && key <= 9 ? key : 2) - 1;
  const border = Math.round(number('borderstyle') ?? 0);
  const box = border === 3 ? parseAssColour({ input: fields.backcolour }) : null;
  const size = rounded(share('fontsize', playResY) ?? 0);

  const style: CaptionStyle = {
    fontFamily: fields.fontname?.trim() || undefined,
    fontSizeRatioOfPlayHeight: size > 0 ? size : undefined,
    color: parseAssColour({ input: fields.primarycolour })?.cssColor,
    fontWeight: either('bold', 'bold', 'normal'),
    fontStyle: either('italic', 'italic', 'normal'),
    textDecoration: number('underline') ? 'underline' : number('strikeout') ? 'line-through' : undefined,
    letterSpacing: number('spacing'),
    textAlign: (['left', 'center', 'right'] as const)[place % 3],
    placement: {
      verticalAlign: place < 3 ? 'bottom' : place < 6 ? 'middle' : 'top',
      marginLeftRatio: share('marginl', playResX),
      marginRightRatio: share('marginr', playResX),
      marginVerticalRatio: share('marginv', playResY),
    },
    background: box
      ? { enabled: box.alpha > 0, color: box.alpha > 0 ? box.cssColor : 'transparent' }
      : undefined,
  };
  const hasUnsupportedFeatures =
    (border !== 1 && border !== 3) ||
    ['outline', 'shadow', 'angle'].some(number) ||
    ['scalex', 'scaley'].some(name => (number(name) ?? 100) !== 100) ||
    ['underline', 'strikeout'].every(number);
  return { style, hasUnsupportedFeatures };
}
