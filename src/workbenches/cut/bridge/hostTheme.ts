/*
 * Reads the theme tokens and the root font size from the document's computed style, so that
 * another page can take on the same look.
 */
import type { HostTheme } from '@/common/cutBridge/methods';
import { themeTokenNames } from '@/kit/theme/themeTokens';

/** The theme as the studio's page shows it now. */
export function hostThemeTokens({ getRootFontSize }: { getRootFontSize?: () => number } = {}): HostTheme {
  const style = getComputedStyle(document.documentElement);
  // Tokens without a value on this page are left out, not sent as empty text.
  const tokens = themeTokenNames
    .map(name => [name, style.getPropertyValue(name).trim()])
    .filter(([, value]) => value);
  // A size that is no finite number above zero gives way to 16 below.
  const size = getRootFontSize?.() ?? Number.parseFloat(style.fontSize);
  return {
    tokens: Object.fromEntries(tokens),
    rootFontSizePx: Number.isFinite(size) && size > 0 ? size : 16,
  };
}
