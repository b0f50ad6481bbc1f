/*
 * Builds the theme menu from the system themes, sorted into their groups, and the user's own
 * themes, and names the current one for the button that opens the menu. Both exports read the same
 * theme store, so a choice in the menu also changes the label.
 */
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { useCustomThemes, useTheme } from '@/kit/theme/themeStore';
import { systemThemeIds, systemThemes, themeGroupTitles } from '@/kit/theme/themes';
import type { CustomTheme } from '@/kit/theme/themeTokens';
import styles from './titleBar.module.css';

interface ThemeMenuProps {
  open: boolean;
  onClose: () => void;
  anchorEl: HTMLElement | null;
}

/** The colours by which a theme is recognised: its window and its accent. */
function swatch(theme: string, { tokens }: Partial<CustomTheme> = {}) {
  // A system theme has its colours from its class alone, as `tokens` is then undefined. Custom
  // themes share the class `theme-custom` and bring their colours as inline style.
  return <span className={`${styles.swatch} theme-scope theme-${theme}`} style={tokens} />;
}

export function ThemeMenu(popover: ThemeMenuProps) {
  const { theme, setTheme } = useTheme();
  const customThemes = useCustomThemes();
  const choice = (id: string, label: string, icon: MenuItem['icon']): MenuItem => ({
    key: id,
    label,
    icon,
    selected: id === theme,
    onSelect: () => setTheme(id),
  });
  // A group without choices leaves neither a line nor a header behind.
  const group = (key: string, title: string, choices: MenuItem[]): MenuItem[] =>
    choices.length === 0
      ? []
      : [{ key: `${key}-line`, separator: true }, { key, label: title, header: true }, ...choices];

  // Each filled group begins with a line, and the `slice(1)` at the end drops the topmost. With
  // two themes in one group and one custom theme, seven items become six, headed by a title.
  const items = [
    ...Object.entries(themeGroupTitles).flatMap(([key, title]) => {
      const ids = systemThemeIds.filter(id => systemThemes[id].group === key);
      return group(
        key,
        title,
        ids.map(id => choice(id, systemThemes[id].label, swatch(id))),
      );
    }),
    ...group(
      'custom',
      '自定义',
      customThemes.map(custom => choice(custom.id, custom.name, swatch('custom', custom))),
    ),
  ].slice(1);
  return <DropdownMenu {...popover} gap={10} aria-label="切换主题" items={items} />;
}

/** The chosen theme as the user knows it. */
export function useThemeLabel(): string {
  const { theme } = useTheme();
  const custom = useCustomThemes().find(({ id }) => id === theme);
  const known = Object.entries(systemThemes).find(([id]) => id === theme);
  // An id that neither list knows falls back to the label of the dark theme.
  return custom?.name ?? known?.[1].label ?? systemThemes.dark.label;
}
