import type { NodeMode } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import {
  readJsonSetting,
  readSetting,
  removeSetting,
  type SettingsKey,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { getCatalogModel } from '../modelCatalog';
import {
  type ImageModelParams,
  normalizeHiddenModelIds,
  normalizeImageModelSettings,
  normalizeToolbarSettings,
  normalizeVideoModelSettings,
  type VideoModelParams,
} from './normalizeSettings';
import { ratioFields } from './valuePickers';

const schema = 4;

/** Models whose sizes changed with the third schema. */
const modelSettingsMigrationIds = ['doubao-seedream-5-0-pro-o'];

const readStored = (key: string) => readJsonSetting(key, (_): _ is unknown => true, undefined);

/** Writes back what is usable of a stored value, and removes one of the wrong shape. */
function repair(
  key: SettingsKey,
  hasShape: (value: unknown) => boolean,
  normalize: (value: unknown) => unknown,
) {
  const stored = readStored(key);
  if (hasShape(stored)) writeJsonSetting(key, normalize(stored));
  else removeSetting(key);
}

function withPresentSizes(entries: Record<string, ImageModelParams>) {
  for (const id of modelSettingsMigrationIds) {
    const entry = entries[id];
    const size = getCatalogModel(id)?.config.defaultSize;
    if (entry && size) entry.imageSize = size;
  }
  return entries;
}

/** Until the fourth schema, a model's usual ratio stood also where nobody had chosen one. */
const withOpenRatios = <Entry extends SavedModelParams>(
  entries: Record<string, Entry>,
): Record<string, Entry> =>
  Object.fromEntries(
    Object.entries(entries).map(([id, entry]) => {
      const isUsual = entry.aspectRatioValue === getCatalogModel(id)?.config.defaultRatio;
      return [id, isUsual ? { ...entry, ...ratioFields('auto') } : entry];
    }),
  );

let isMigrated = false;

/** Brings what an earlier version stored up to date, once for each load of the page. */
export function migrateModelSettings(): void {
  if (isMigrated) return;
  isMigrated = true;
  const storedSchema = Number(readSetting(settingsKeys.modelSettingsSchema)) || 0;
  const withRatios = storedSchema < schema ? withOpenRatios : <Entries>(entries: Entries) => entries;
  repair(settingsKeys.toolbarSettings, isRecord, normalizeToolbarSettings);
  repair(settingsKeys.hiddenModelIds, Array.isArray, ids =>
    normalizeHiddenModelIds(ids, readToolbarSettings()?.modelId),
  );
  repair(settingsKeys.imageModelSettings, isRecord, stored => {
    const entries = withRatios(normalizeImageModelSettings(stored));
    return storedSchema < 3 ? withPresentSizes(entries) : entries;
  });
  repair(settingsKeys.videoModelSettings, isRecord, stored =>
    withRatios(normalizeVideoModelSettings(stored)),
  );
  writeSetting(settingsKeys.modelSettingsSchema, String(schema));
}

function readMigrated(key: string): unknown {
  migrateModelSettings();
  return readStored(key);
}

export const readToolbarSettings = () => normalizeToolbarSettings(readMigrated(settingsKeys.toolbarSettings));

export const readImageModelSettings = () =>
  normalizeImageModelSettings(readMigrated(settingsKeys.imageModelSettings));

export const readVideoModelSettings = () =>
  normalizeVideoModelSettings(readMigrated(settingsKeys.videoModelSettings));

/** The models that the user hid in the settings, sorted. */
export const readUserHiddenModelIds = () =>
  normalizeHiddenModelIds(readMigrated(settingsKeys.hiddenModelIds), readToolbarSettings()?.modelId);

export type SavedModelParams = ImageModelParams | VideoModelParams;

/** The settings last used with a model; only those of picture and video models are remembered. */
export const readModelSettings = (modelId: string, mode: NodeMode): SavedModelParams | undefined =>
  (mode === 'IMAGE' ? readImageModelSettings() : readVideoModelSettings())[modelId];

/** Remembers a model's own share of the settings. Does nothing for a model of another mode. */
export function saveModelSettings(modelId: string, mode: NodeMode, config: GenerationConfig): void {
  if (getCatalogModel(modelId)?.mode !== mode) return;
  const entry = { [modelId]: config };
  if (mode === 'IMAGE') {
    const entries = { ...readImageModelSettings(), ...normalizeImageModelSettings(entry) };
    writeJsonSetting(settingsKeys.imageModelSettings, entries);
  } else if (mode === 'VIDEO') {
    const entries = { ...readVideoModelSettings(), ...normalizeVideoModelSettings(entry) };
    writeJsonSetting(settingsKeys.videoModelSettings, entries);
  }
}
