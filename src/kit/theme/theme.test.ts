import { describe, expect, test } from 'vitest';
import { contrastRatio, parseCssColor } from './cssColor';
import { systemThemeIds } from './themes';
import { type CustomTheme, readThemeTokens, setThemeToken } from './themeTokens';

test.each([
  ['#ABC', '#aabbcc', 1],
  [' #0A0A0E ', '#0a0a0e', 1],
  ['rgba(255, 0, 0, 0.5)', '#ff0000', 0.5],
  ['RGB(1,2,300)', '#0102ff', 1],
  ['red', '#000000', 1],
  ['#abcd', '#000000', 1],
  [undefined, '#000000', 1],
])('%s is read as %s with alpha %d', (text, hex, alpha) => {
  expect(parseCssColor(text)).toEqual({ hex, alpha });
});

describe.each(systemThemeIds)('the theme %s', id => {
  const tokens = readThemeTokens(id);
  const contrast = (text: string, surface: string) =>
    contrastRatio(tokens[text] ?? '', tokens[surface] ?? '');

  test('shows every text and state colour readably on every surface', () => {
    const surfaces = ['--bg-app', '--surface-0', '--surface-1', '--surface-2'];
    const texts = ['--text-1', '--text-2', '--text-3', '--brand', '--ok', '--info', '--err', '--rec'];
    const pairs = surfaces.flatMap(surface => texts.map(text => ({ text, surface })));
    expect(pairs.filter(({ text, surface }) => contrast(text, surface) < 4.5)).toEqual([]);
  });

  test('shows text readably on its accent', () => {
    expect(contrast('--on-brand', '--brand')).toBeGreaterThan(4.5);
    expect(contrast('--on-brand', '--brand-strong')).toBeGreaterThan(4.5);
  });
});

test('a changed token takes its companions along, and nothing else', () => {
  const theme: CustomTheme = {
    id: 'custom-1-1',
    name: '我的',
    family: 'dark',
    baseId: 'dark',
    tokens: readThemeTokens('dark'),
    font: 'sans',
  };
  const other = { ...theme, id: 'custom-1-2' };
  const [changed, untouched] = setThemeToken([theme, other], theme.id, '--brand', 'rgba(255, 255, 0, 0.2)');
  expect(changed?.tokens).toEqual({
    ...theme.tokens,
    '--brand': 'rgba(255, 255, 0, 0.2)',
    '--brand-rgb': '255 255 0',
    '--brand-dim': 'rgba(255, 255, 0, 0.18)',
    '--on-brand': '#0a0a0e',
  });
  expect(untouched).toBe(other);
});
