import { isRecord } from '@/common/isRecord';
import {
  readJsonSetting,
  readSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import { trimmedText } from '@/common/texts';

/** Moderation is on unless the user has switched it off. */
export const isContentModerationOn = () => readSetting(settingsKeys.arkModeration) !== 'false';

export function setContentModeration(isOn: boolean): void {
  writeSetting(settingsKeys.arkModeration, String(isOn));
}

/** Without endpoints of the user's own, every run would go to the moderated models all the same. */
export function tryDisableContentModeration(): { error?: string } {
  if (readUnmoderatedModels().size === 0) return { error: '请先通过「一键导入配置」导入无审核模型映射' };
  setContentModeration(false);
  return isContentModerationOn() ? { error: '无法关闭内容审核' } : {};
}

/** The user's own endpoints for models without moderation, by the model's id. */
export const readUnmoderatedModels = () =>
  toModelMap(readJsonSetting(settingsKeys.arkUnmoderatedModels, isRecord, {}));

export function writeUnmoderatedModels(models: ReadonlyMap<string, string>): void {
  writeJsonSetting(settingsKeys.arkUnmoderatedModels, Object.fromEntries(models));
}

export function toModelMap(stored: Record<string, unknown>): Map<string, string> {
  const pairs = Object.entries(stored).map(([model, endpoint]): [string, string] => [
    model.trim(),
    trimmedText(endpoint),
  ]);
  return new Map(pairs.filter(([model, endpoint]) => model && endpoint));
}

/** The model id to send to a platform that isn't the domestic one. */
export function arkModelForModeration(modelId: string, moderated = isContentModerationOn()): string {
  return (!moderated && readUnmoderatedModels().get(modelId)) || modelId;
}
