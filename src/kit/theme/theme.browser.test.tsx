import { afterEach, expect, test } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { startTheme } from './startTheme';
import {
  deleteCustomTheme,
  setCustomThemes,
  setCustomThemeToken,
  setFontScale,
  setTheme,
} from './themeStore';
import { readThemeTokens } from './themeTokens';

const root = document.documentElement;
const colorOf = (token: string) => getComputedStyle(root).getPropertyValue(token);

let stop = () => {};
afterEach(() => {
  stop();
  localStorage.clear();
});

test('the page follows the chosen theme, a custom theme and its end', () => {
  stop = startTheme();
  expect(root.className).toBe('theme-dark dark');
  expect(colorOf('--bg-app')).toBe('#0a0a0e');

  setTheme('dawn');
  expect(root.className).toBe('theme-dawn');

  const own = {
    id: 'custom-1-1',
    name: '我的',
    family: 'eye-care',
    baseId: 'eye-care',
    font: 'sans',
  } as const;
  setCustomThemes([{ ...own, tokens: readThemeTokens('eye-care') }]);
  setTheme(own.id);
  setCustomThemeToken(own.id, '--brand', '#ff0000');
  expect(root.className).toBe('theme-custom eye-care');
  expect(colorOf('--brand-rgb')).toBe('255 0 0');
  expect(localStorage.getItem(settingsKeys.theme)).toBe(own.id);

  deleteCustomTheme(own.id);
  expect(root.className).toBe('theme-dark dark');
  expect(root.style.getPropertyValue('--brand')).toBe('');
  expect(localStorage.getItem(settingsKeys.theme)).toBe('dark');
});

test('the font scale changes all text, within limits', () => {
  stop = startTheme();
  setFontScale(1.25);
  expect(root.style.fontSize).toBe('20px');
  setFontScale(99);
  expect(root.style.fontSize).toBe('24px');
  setFontScale(Number.NaN);
  expect(root.style.fontSize).toBe('16px');
});
