import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { fontKeyOf } from '@/kit/theme/fonts';
import { deleteCustomTheme, setCustomThemes, setTheme, themeStore } from '@/kit/theme/themeStore';
import { isSystemTheme, type SystemThemeId, systemThemes } from '@/kit/theme/themes';
import { type CustomTheme, readThemeTokens } from '@/kit/theme/themeTokens';

const customThemes = () => themeStore.getState().customThemes;

/** The colours and the font of a built-in theme, as a custom theme holds them. */
export function looksOf(baseId: SystemThemeId): Pick<CustomTheme, 'tokens' | 'font'> {
  const tokens = readThemeTokens(baseId);
  return { tokens, font: fontKeyOf(tokens['--font-display']) };
}

/** Adds a copy of a built-in theme and makes it the active one. Answers its id. */
export function createCustomTheme(baseId: SystemThemeId): string {
  const { label, family } = systemThemes[baseId];
  const taken = new Set(customThemes().map(({ name }) => name));
  let name: string = label;
  for (let count = 2; taken.has(name); count++) name = `${label} ${count}`;
  const id = `custom-${Date.now()}-${Math.floor(Math.random() * 1_000_000)}`;
  setCustomThemes([...customThemes(), { id, name, family, baseId, ...looksOf(baseId) }]);
  setTheme(id);
  return id;
}

export function changeCustomTheme(id: string, change: Partial<CustomTheme>): void {
  setCustomThemes(customThemes().map(theme => (theme.id === id ? { ...theme, ...change } : theme)));
}

export async function askToDeleteTheme({ id, name, family }: CustomTheme, warning = ''): Promise<void> {
  if (!(await confirmDialog({ title: '删除自定义主题', message: `确认删除「${name}」？${warning}` }))) return;
  if (themeStore.getState().theme === id) setTheme(isSystemTheme(family) ? family : 'dark');
  deleteCustomTheme(id);
}

export const sourceOf = ({ baseId }: CustomTheme) => `来源：${systemThemes[baseId]?.label ?? baseId}`;
