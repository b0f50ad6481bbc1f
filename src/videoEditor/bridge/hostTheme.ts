import { isRecord } from '@/common/isRecord';

export const HOST_THEME_PREFIX = '--host-';

export function applyHostTheme(payload: unknown, root: HTMLElement = document.documentElement): void {
  if (!isRecord(payload)) return;
  const { tokens, rootFontSizePx } = payload;
  for (const [name, value] of Object.entries(isRecord(tokens) ? tokens : {})) {
    if (name.startsWith('--') && typeof value === 'string' && value) {
      root.style.setProperty(HOST_THEME_PREFIX + name.slice(2), value);
    }
  }
  if (Number.isFinite(rootFontSizePx) && Number(rootFontSizePx) > 0)
    root.style.fontSize = `${rootFontSizePx}px`;
}
