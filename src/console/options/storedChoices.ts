import { isEqual } from '@/canvas/model/plainValues';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { noChoices, type OptionChoices, optionFields } from './records';

/** The fields of `empty`, each with its stored text if it has one. */
function readTexts<Texts extends object>(key: string, empty: Texts): Texts {
  const stored = readJsonSetting(key, isRecord, {});
  const known = Object.entries(stored).filter(([field, text]) => field in empty && typeof text === 'string');
  return { ...empty, ...Object.fromEntries(known) };
}

/** Earlier versions stored an object here. */
function readViewMode(): string {
  const stored = readSetting(settingsKeys.viewMode);
  const id = stored?.startsWith('{') ? readTexts(settingsKeys.viewMode, { viewMode: '' }).viewMode : stored;
  return id || noChoices.viewMode;
}

export function readStoredChoices(): OptionChoices {
  return {
    prefixSuffix: readTexts(settingsKeys.prefixSuffix, noChoices.prefixSuffix),
    cameraSettings: readTexts(settingsKeys.cameraSettings, noChoices.cameraSettings),
    filmFilter: readSetting(settingsKeys.filmFilter) ?? '',
    style: readSetting(settingsKeys.style) ?? '',
    viewMode: readViewMode(),
  };
}

/** Keeps the given choices for the next start. One that chooses nothing leaves no key. */
export function storeChoices(choices: Partial<OptionChoices>): void {
  for (const field of optionFields) {
    const value = choices[field];
    if (value === undefined) continue;
    if (isEqual(value, noChoices[field])) removeSetting(settingsKeys[field]);
    else writeSetting(settingsKeys[field], typeof value === 'string' ? value : JSON.stringify(value));
  }
}

/** Stores the choices that an undo or a redo has changed: the old ones must not return with the next start. */
export function storeChangedChoices(before: OptionChoices, now: OptionChoices): void {
  for (const field of optionFields) {
    if (!isEqual(before[field], now[field])) storeChoices({ [field]: now[field] });
  }
}
