import { parse } from 'yaml';
import { noAgentFeatures, type QelModelSpec, type QelStartParams } from '@/common/agent/records';
import { isRecord } from '@/common/isRecord';
import { textModelApis } from '@/common/textProtocols';
import { runtimeNames } from '../runtimeTable';

/** A plugin that comes with the runtime. */
export interface BundledPlugin {
  entryId: string;
  packageName: string;
  label: string;
  /** The plugin brings a layout, a settings page or experts of its own. */
  frame?: boolean;
  settings?: boolean;
  experts?: boolean;
}

interface PatchOptions
  extends Pick<QelStartParams, 'gatewayBaseUrl' | 'models' | 'defaultModelId' | 'shellEnabled' | 'features'> {
  plugins: readonly BundledPlugin[];
  legacyHarness: boolean;
  /** The text of each preset by its id; nothing for one that can't be read. */
  presetSources: Readonly<Record<string, string | undefined>>;
}

export type Row = Record<string, unknown>;

export interface AppPatch {
  text: string;
  /** Presets that couldn't be locked, and are turned off as a whole. */
  disabledPresets: string[];
}

const disabled = (id: string): Row => ({ id, disabled: true });

function modelRow({ id, api, name, supportsImage, reasoningEfforts, thinkingFormat }: QelModelSpec): Row {
  return {
    id,
    ...(name && { name }),
    ...(supportsImage && { input: ['text', 'image'] }),
    ...(reasoningEfforts && { reasoning: reasoningEfforts }),
    ...(thinkingFormat && api === 'openai-chat' && { compat: { thinkingFormat } }),
  };
}

/** All rows of this id, however deep they stand. */
export function rowsIn(value: unknown, id: string): Row[] {
  if (Array.isArray(value)) return value.flatMap(item => rowsIn(item, id));
  if (!isRecord(value)) return [];
  return [...(value.id === id ? [value] : []), ...Object.values(value).flatMap(item => rowsIn(item, id))];
}

/** The preset's own configuration without what nobody may do there. Nothing when it has another shape than expected. */
function lockPreset(
  source: string | undefined,
  id: string,
  { lockedTools, noSearchIn }: { lockedTools: readonly string[]; noSearchIn?: string },
): Row | undefined {
  let preset: unknown;
  try {
    preset = parse(source ?? '');
  } catch {
    return undefined;
  }
  const [row] = rowsIn(preset, id);
  if (!row || !isRecord(row.config)) return undefined;
  for (const tool of lockedTools) {
    const found = rowsIn(row.config, tool);
    if (found.length === 0) return undefined;
    for (const one of found) one.disabled = true;
  }
  for (const search of noSearchIn ? rowsIn(row.config, noSearchIn) : []) {
    if (search.config !== undefined && !isRecord(search.config)) return undefined;
    search.config = { ...(search.config as Row | undefined), search: false };
  }
  return { id, config: row.config };
}

/** The host's decisions about the runtime, in the runtime's own words. */
export function buildAppPatch(options: PatchOptions): AppPatch {
  const { gatewayBaseUrl, models, defaultModelId, shellEnabled, features = noAgentFeatures } = options;
  const { plugins, legacyHarness, presetSources } = options;
  const names = runtimeNames(legacyHarness);

  const providers = Object.fromEntries(
    textModelApis.flatMap(api => {
      const own = models.filter(model => model.api === api);
      const { route, wire, displayName, baseUrl } = names.providers[api];
      const provider = {
        ...(wire && { api: wire }),
        displayName,
        baseURL: baseUrl(gatewayBaseUrl),
        // The Gemini client has a variable of its own.
        ...(api !== 'gemini' && { apiKeyEnv: 'PARLO_API_KEY' }),
        models: own.map(modelRow),
      };
      return own.length > 0 ? [[route, provider]] : [];
    }),
  );
  const usual = models.find(({ id }) => id === defaultModelId);

  const lockedTools = [...names.lockedTools, ...(shellEnabled ? [] : names.shellRows)];
  const disabledPresets: string[] = [];
  const presets = names.presets.map(({ id }) => {
    const noSearchIn = features.webSearch ? undefined : names.webSearchRow;
    const locked = lockPreset(presetSources[id], id, { lockedTools, noSearchIn });
    if (!locked) disabledPresets.push(id);
    return locked ?? disabled(id);
  });
  const offRows = (['schedule', 'webSearch', 'devContext'] as const)
    .filter(feature => !features[feature])
    .flatMap(feature => names.featureRows[feature]);
  const hasExperts = plugins.some(({ experts }) => experts);

  const rows: Row[] = [
    ...(Object.keys(providers).length > 0 ? [{ id: names.providersRow, config: { providers } }] : []),
    ...(usual
      ? [
          {
            id: names.defaultModelRow,
            config: { provider: names.providers[usual.api].route, model: usual.id },
          },
        ]
      : []),
    ...(shellEnabled ? [] : names.shellRows.map(disabled)),
    disabled(names.foreignModelsRow),
    ...names.officialLoginRows.map(disabled),
    ...presets,
    ...[...new Set(offRows)].map(disabled),
    ...(plugins.some(({ frame }) => frame) ? [disabled(names.layoutRow)] : []),
    ...(plugins.some(({ settings }) => settings) ? [disabled(names.generalSettingsRow)] : []),
    ...(hasExperts
      ? names.defaultPresetRows.map(id => ({ id, config: { default: names.productPreset } }))
      : []),
    ...(hasExperts && !legacyHarness ? [{ id: names.settingsRow, config: { enabled: false } }] : []),
    {
      id: names.permissionRow,
      // Without the runtime's preset of full access.
      config: {
        presets: {
          'read-only': { sandbox: 'read-only', approval: 'ask' },
          'workspace-write': { sandbox: 'workspace-write', approval: 'ask' },
        },
      },
    },
    {
      insert: [
        {
          id: names.market.id,
          name: names.market.packageName,
          config: { profile: 'web', allowRestart: false },
        },
        ...plugins.map(({ entryId, packageName }) => ({ id: entryId, name: packageName })),
      ],
    },
  ];
  // JSON is YAML, and no text from outside can leave its quotes.
  return { text: `${JSON.stringify(rows, null, 2)}\n`, disabledPresets };
}
