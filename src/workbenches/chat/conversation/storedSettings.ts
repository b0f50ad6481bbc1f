import { isRecord } from '@/common/isRecord';
import { readSetting, type SettingsKey, settingsKeys, writeSetting } from '@/common/settings';
import type { ChatAssistant } from '@/storage/conversations/records';
import { createSettingsList } from '@/storage/settingsList';

export interface ChatParameters {
  /** The most tokens of an answer. */
  maxTokens: number;
  temperature: number;
}

export const defaultParameters: ChatParameters = { maxTokens: 32_000, temperature: 0.7 };

/** Reads a number from the settings. With anything else, every question would be refused. */
function readNumber(key: SettingsKey, fallback: number): number {
  const text = readSetting(key);
  return text?.trim() && Number.isFinite(Number(text)) ? Number(text) : fallback;
}

export const readParameters = (): ChatParameters => ({
  maxTokens: Math.round(readNumber(settingsKeys.chatMaxTokens, defaultParameters.maxTokens)),
  temperature: readNumber(settingsKeys.chatTemperature, defaultParameters.temperature),
});

export function writeParameters({ maxTokens, temperature }: ChatParameters): void {
  writeSetting(settingsKeys.chatMaxTokens, String(maxTokens));
  writeSetting(settingsKeys.chatTemperature, String(temperature));
}

const isAssistant = (value: unknown): value is ChatAssistant =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string';

/** The user's own assistants, and the presets that the user has picked. */
export const storedAssistants = createSettingsList(settingsKeys.chatAssistants, isAssistant);
