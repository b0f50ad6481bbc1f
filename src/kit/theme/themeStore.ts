import { create } from 'zustand';
import {
  onSettingChangedElsewhere,
  readJsonSetting,
  readSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import { DEFAULT_THEME, isSystemTheme } from './themes';
import { type CustomTheme, setThemeToken } from './themeTokens';

interface ThemeState {
  /** The chosen theme: a system theme's id, or a custom theme's. */
  theme: string;
  customThemes: readonly CustomTheme[];
  /** How much larger than normal all text is. */
  fontScale: number;
}

const readCustomThemes = () => readJsonSetting(settingsKeys.customThemes, isCustomThemeList, []);

const readStoredTheme = (): ThemeState => ({
  theme: readChosenTheme(),
  customThemes: readCustomThemes(),
  fontScale: normalizeFontScale(Number(readSetting(settingsKeys.fontScale) ?? 1)),
});

export const themeStore = create(readStoredTheme);
// The list is written whole: an old copy would undo what the other window has made.
onSettingChangedElsewhere(settingsKeys.customThemes, () =>
  themeStore.setState({ customThemes: readCustomThemes() }),
);

/** For a frame, when the page around it has changed the theme. */
export const reloadTheme = () => themeStore.setState(readStoredTheme());

function readChosenTheme(): string {
  const id = readSetting(settingsKeys.theme) ?? '';
  return isSystemTheme(id) || id.startsWith('custom-') ? id : DEFAULT_THEME;
}

function isCustomThemeList(value: unknown): value is CustomTheme[] {
  return Array.isArray(value) && value.every(theme => typeof theme?.id === 'string' && theme.tokens);
}

function normalizeFontScale(scale: number): number {
  return Number.isFinite(scale) ? Math.min(1.5, Math.max(0.75, Math.round(scale * 100) / 100)) : 1;
}

export function setTheme(theme: string): void {
  themeStore.setState({ theme });
}

export function setCustomThemes(customThemes: readonly CustomTheme[]): void {
  writeJsonSetting(settingsKeys.customThemes, customThemes);
  themeStore.setState({ customThemes });
}

export function setCustomThemeToken(themeId: string, token: string, value: string): void {
  setCustomThemes(setThemeToken(themeStore.getState().customThemes, themeId, token, value));
}

export function deleteCustomTheme(themeId: string): void {
  setCustomThemes(themeStore.getState().customThemes.filter(theme => theme.id !== themeId));
}

export function setFontScale(scale: number): void {
  const fontScale = normalizeFontScale(scale);
  writeSetting(settingsKeys.fontScale, String(fontScale));
  themeStore.setState({ fontScale });
}

export function useTheme() {
  return { theme: themeStore(state => state.theme), setTheme };
}

export const useCustomThemes = () => themeStore(state => state.customThemes);
export const useFontScale = () => themeStore(state => state.fontScale);
