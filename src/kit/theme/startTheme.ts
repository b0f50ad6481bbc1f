import { settingsKeys, writeSetting } from '@/common/settings';
import { zLayers } from '../zLayers';
import { themeStore } from './themeStore';
import { DEFAULT_THEME, isSystemTheme, systemThemeIds, systemThemes } from './themes';
import { readThemeTokens, type ThemeTokens, themeTokenNames } from './themeTokens';
import './tokens.css';
import './base.css';
import './layout.css';

const stateClasses = [...systemThemeIds.map(id => `theme-${id}`), 'theme-custom', 'dark', 'eye-care'];

/** One class rule for each system theme, made from the same values that custom themes are copied from. */
function createThemeSheet(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  const rules = systemThemeIds.map(id => `.theme-${id} { ${declarations(readThemeTokens(id))} }`);
  // The root's own values serve custom themes that were stored before a token existed.
  const fallback = declarations({
    ...readThemeTokens(DEFAULT_THEME),
    '--z-node-ui': String(zLayers.NODE_UI),
  });
  sheet.replaceSync([`:root { ${fallback} }`, ...rules].join('\n'));
  return sheet;
}

function declarations(tokens: ThemeTokens): string {
  return Object.entries(tokens)
    .map(([token, value]) => `${token}: ${value};`)
    .join(' ');
}

let shown: string | undefined;

function applyTheme(): void {
  const { theme, customThemes, fontScale } = themeStore.getState();
  const custom = customThemes.find(({ id }) => id === theme);
  const effective = custom || isSystemTheme(theme) ? theme : DEFAULT_THEME;
  const family = custom?.family ?? (isSystemTheme(effective) ? systemThemes[effective].family : 'dark');

  const root = document.documentElement;
  root.classList.remove(...stateClasses);
  for (const token of themeTokenNames) {
    const value = custom?.tokens[token];
    if (value) root.style.setProperty(token, value);
    else root.style.removeProperty(token);
  }
  root.classList.add(custom ? 'theme-custom' : `theme-${effective}`);
  if (family !== 'light') root.classList.add(family);
  root.style.fontSize = `${16 * fontScale}px`;
  // Another window's choice stays when this one only hears of a changed colour.
  if (effective !== shown) writeSetting(settingsKeys.theme, effective);
  shown = effective;
}

/** Shows the chosen theme and follows every change of it. Every page calls this once, before it draws. */
export function startTheme(): () => void {
  const sheet = createThemeSheet();
  document.adoptedStyleSheets.push(sheet);
  shown = undefined;
  applyTheme();
  const unsubscribe = themeStore.subscribe(applyTheme);
  return () => {
    unsubscribe();
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter(other => other !== sheet);
  };
}
