import { parseCssColor, textColorOn, toTriplet, withAlpha } from './cssColor';
import { defaultFont } from './fonts';
import { type SystemThemeId, stateColors, systemThemes, type ThemeFamily } from './themes';

/** Token names with their CSS values. */
export type ThemeTokens = Record<string, string>;

export interface CustomTheme {
  /** "custom-", the time of its making in ms, "-" and a random whole number. */
  id: string;
  name: string;
  /** The family of the theme it was copied from. */
  family: ThemeFamily;
  baseId: SystemThemeId;
  tokens: ThemeTokens;
  /** The key of its display font. */
  font: string;
}

const brandDimAlpha: Record<ThemeFamily, number> = { dark: 0.18, 'eye-care': 0.14, light: 0.12 };
const recDimAlpha: Record<ThemeFamily, number> = { dark: 0.18, 'eye-care': 0.16, light: 0.14 };
const glassAlpha: Record<ThemeFamily, number> = { dark: 0.82, 'eye-care': 0.88, light: 0.86 };

/** The tokens that follow from a colour token, so that a style sheet can use the colour with any alpha. */
function companionsOf(token: string, value: string, family: ThemeFamily): ThemeTokens {
  const { hex } = parseCssColor(value);
  switch (token) {
    case '--brand':
      return {
        '--brand-rgb': toTriplet(hex),
        '--brand-dim': withAlpha(hex, brandDimAlpha[family]),
        '--on-brand': textColorOn(hex),
      };
    case '--surface-1':
      return { '--surface-1-rgb': toTriplet(hex), '--glass': withAlpha(hex, glassAlpha[family]) };
    case '--rec':
      return { '--rec-dim': withAlpha(hex, recDimAlpha[family]) };
    case '--border':
      return { '--border-rgb-triplet': toTriplet(hex) };
    case '--brand-strong':
    case '--bg-app':
    case '--surface-0':
    case '--text-1':
    case '--text-2':
    case '--text-3':
      return { [`${token}-rgb`]: toTriplet(hex) };
    default:
      return {};
  }
}

/** Every token value of a system theme. */
export function readThemeTokens(id: SystemThemeId): ThemeTokens {
  const { colors, family } = systemThemes[id];
  const tokens: ThemeTokens = { ...colors, ...stateColors[family], '--font-display': defaultFont.family };
  for (const [token, value] of Object.entries(tokens)) {
    Object.assign(tokens, companionsOf(token, value, family));
  }
  return tokens;
}

/** The tokens that a theme sets, on the root element when it is a custom one. */
export const themeTokenNames = Object.keys(readThemeTokens('dark'));

/** The list with one token of one theme changed, and what follows from that token. */
export function setThemeToken(
  themes: readonly CustomTheme[],
  themeId: string,
  token: string,
  value: string,
): CustomTheme[] {
  return themes.map(theme =>
    theme.id === themeId
      ? {
          ...theme,
          tokens: { ...theme.tokens, [token]: value, ...companionsOf(token, value, theme.family) },
        }
      : theme,
  );
}
