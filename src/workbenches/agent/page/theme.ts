import type { QelThemePayload } from '@/common/agent/page';
import { parseCssColor, withAlpha } from '@/kit/theme/cssColor';
import { themeStore } from '@/kit/theme/themeStore';
import { isSystemTheme, systemThemes } from '@/kit/theme/themes';
import { hostThemeTokens } from '../../cut/bridge/hostTheme';

type Tokens = Record<string, string>;

/** Translucent companions by the token that holds their colour's channels. */
const alphas: [source: string, name: string, alphas: number[]][] = [
  ['--text-1-rgb', '--tq-text', [0.05, 0.06, 0.08, 0.1, 0.14, 0.18, 0.28, 0.35]],
  ['--border-rgb-triplet', '--tq-border', [0.06, 0.08, 0.22]],
  ['--brand-rgb', '--tq-brand', [0.22]],
  ['--surface-1-rgb', '--tq-surface1', [0.7]],
];

const percent = (alpha: number) => String(Math.round(alpha * 100)).padStart(2, '0');

const isPlainColor = (value = '') => /^(#([0-9a-f]{3}|[0-9a-f]{6})|rgba?\(.*\))$/i.test(value.trim());

/** Tokens that the agent's page uses beyond the studio's own, as far as these are there to derive them from. */
export function deriveQelThemeTokens(tokens: Tokens): Tokens {
  const { '--ok': ok, '--err': err, '--text-1': text, '--surface-1': surface } = tokens;
  const derived: Tokens = {};
  for (const [source, name, values] of alphas) {
    const triplet = tokens[source];
    for (const alpha of triplet ? values : [])
      derived[`${name}-a${percent(alpha)}`] = `rgb(${triplet} / ${alpha})`;
  }
  if (ok && isPlainColor(ok)) derived['--tq-ok-a14'] = withAlpha(parseCssColor(ok).hex, 0.14);
  if (err && isPlainColor(err)) derived['--tq-err-a08'] = withAlpha(parseCssColor(err).hex, 0.08);
  for (const share of text && surface ? [6, 8] : [])
    derived[`--tq-mix-text${share}-surface1`] = `color-mix(in srgb, ${text} ${share}%, ${surface})`;
  for (const [name, colour] of [
    ['--tq-think-fade', '--bg-app'],
    ['--tq-think-fade-select', '--surface-1'],
  ] as const) {
    const [solid, triplet] = [tokens[colour], tokens[`${colour}-rgb`]];
    if (solid && triplet)
      derived[name] = `linear-gradient(180deg, ${solid} 20.19%, rgb(${triplet} / 0) 100%)`;
  }
  return derived;
}

function describeTheme() {
  const { theme, customThemes } = themeStore.getState();
  if (isSystemTheme(theme)) return systemThemes[theme];
  const { family = 'dark', name: label = '' } = customThemes.find(({ id }) => id === theme) ?? {};
  return { family, label };
}

/** The studio's theme as it shows now. */
export function agentTheme(): QelThemePayload {
  const { family, label } = describeTheme();
  const { tokens } = hostThemeTokens();
  return {
    colorScheme: family === 'dark' ? 'dark' : 'light',
    themeLabel: label,
    tokens: { ...tokens, ...deriveQelThemeTokens(tokens) },
  };
}

/** Tells of every change of the theme. Answers how to stop. */
export function watchTheme(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(document.documentElement, { attributeFilter: ['class', 'style'] });
  return () => observer.disconnect();
}
