import type { TextModelApi } from '@/common/textProtocols';

/**
 * All that the host knows of the runtime's insides: names of its configuration's rows, its routes, and how it reports.
 * A release that calls them otherwise is fitted in here alone.
 */
interface RuntimeNames {
  /** Where each protocol's models go. The key comes from the environment, never from a file. */
  providers: Record<
    TextModelApi,
    { route: string; wire?: string; displayName: string; baseUrl(gateway: string): string }
  >;
  providersRow: string;
  defaultModelRow: string;
  shellRows: readonly string[];
  /** The runtime's own models, which the user's key can't open. */
  foreignModelsRow: string;
  /** Rows that would lead models past the gateway. */
  officialLoginRows: readonly string[];
  /** Presets that bring tools along, with the file that each is read from. */
  presets: readonly { id: string; source: string }[];
  /** The one in which the agent makes plugins. */
  creationPreset: string;
  /** Tools that no preset may have: they install plugins and run commands. */
  lockedTools: readonly string[];
  webSearchRow: string;
  featureRows: Record<'schedule' | 'webSearch' | 'devContext', readonly string[]>;
  layoutRow: string;
  generalSettingsRow: string;
  settingsRow: string;
  defaultPresetRows: readonly string[];
  productPreset: string;
  permissionRow: string;
  fullAccessPreset: string;
  webStartupRows: readonly string[];
  market: { id: string; packageName: string };
}

const withoutVersion = (gateway: string) => gateway.replace(/\/v1$/, '');

const current: RuntimeNames = {
  providers: {
    'openai-chat': {
      route: 'parlo',
      wire: 'openai-completions',
      displayName: 'Parlo',
      baseUrl: gateway => gateway,
    },
    'openai-responses': {
      route: 'parlo-responses',
      wire: 'openai-responses',
      displayName: 'Parlo Responses',
      baseUrl: gateway => gateway,
    },
    anthropic: {
      route: 'parlo-messages',
      wire: 'anthropic-messages',
      displayName: 'Parlo Messages',
      baseUrl: withoutVersion,
    },
    gemini: {
      route: 'google',
      displayName: 'Parlo Gemini',
      baseUrl: gateway => `${withoutVersion(gateway)}/v1beta`,
    },
  },
  providersRow: 'llm-pi-ai',
  defaultModelRow: 'agent-default-model',
  shellRows: ['tool-bash', 'tool-pwsh'],
  foreignModelsRow: 'llm-deepseek',
  officialLoginRows: ['auth-official-account', 'auth-official-device'],
  presets: [
    { id: 'preset-create', source: 'presets/create.yml' },
    { id: 'preset-research', source: 'presets/research.yml' },
  ],
  creationPreset: 'preset-create',
  lockedTools: ['tool-plugin-install', 'tool-run-command'],
  webSearchRow: 'tool-web-search',
  featureRows: {
    schedule: ['tool-schedule', 'ui-schedule'],
    webSearch: ['tool-web-search'],
    devContext: ['context-dev'],
  },
  layoutRow: 'ui-layout',
  generalSettingsRow: 'ui-settings-general',
  settingsRow: 'ui-settings',
  defaultPresetRows: ['agent-default-preset'],
  productPreset: 'tavrel',
  permissionRow: 'permission',
  fullAccessPreset: 'danger-full-access',
  webStartupRows: ['web-startup'],
  market: { id: 'qel-market', packageName: 'qelmarket' },
};

/** Older releases had no logins, presets and features of their own. */
const legacy: RuntimeNames = {
  ...current,
  officialLoginRows: [],
  presets: [],
  featureRows: { schedule: [], webSearch: [], devContext: [] },
  defaultPresetRows: ['harness-default-preset'],
};

export const runtimeNames = (isLegacy: boolean): RuntimeNames => (isLegacy ? legacy : current);

/** In the entry script of releases that have the older layout. */
export const isLegacyEntry = (entryScript: string): boolean => entryScript.includes('qel-harness-layout: 1');

/** "qel web: http://127.0.0.1:5123/?token=abc (LAN: …)" */
export const readyLineStart = 'qel web: ';

/** Lines in which the runtime says that it has turned a plugin off. */
export const deniedRowPattern = /^\[plugins\] disabled (\S+): (.+)$/;

/** Or it tells how many, and names each on a line below. */
export const deniedListPattern = /^\[plugins\] (\d+) plugins? failed to activate:$/;
export const listedPluginPattern = /^\s+- (\S+)/;

/** How the runtime complains of a patch file's entries that match nothing in its profile. */
export const unmatchedPattern = /^\[config\] patch entry matches nothing: (\S+) \((.+)\)$/;

/** Installs or removes a plugin of the web profile, and reports in the package manager's own records. */
export const pluginCommand = (
  operation: 'install' | 'uninstall',
  entry: string,
  target: string,
): string[] => [
  entry,
  'plugin',
  operation === 'install' ? 'add' : 'remove',
  ...['--profile', 'web', '--reporter', 'ndjson', '--', target],
];

/** How the runtime says that its own package manager has gone. */
export const missingPackageManagerPattern = /\bpnpm\b.*(?:not found|ENOENT)/i;

/** Where the market plugin answers, below the runtime's address. */
export const marketStatusPath = '/api/qel-market/status';

/** Packages of plugins that may run build steps, as the harness lists them. */
export const allowedBuildsFile = 'allowed-builds.json';
