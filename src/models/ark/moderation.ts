import { isRecord } from '@/common/isRecord';
import { readJsonSetting, readSetting, settingsKeys } from '@/common/settings';

/** On unless the user has switched it off. */
export const isContentModerationOn = () => readSetting(settingsKeys.arkModeration) !== 'false';

/** The user's own endpoints for models without moderation, by the model's id. */
export function readUnmoderatedModels(): Map<string, string> {
  const stored = readJsonSetting(settingsKeys.arkUnmoderatedModels, isRecord, {});
  const pairs = Object.entries(stored).map(([model, endpoint]): [string, string] => [
    model.trim(),
    typeof endpoint === 'string' ? endpoint.trim() : '',
  ]);
  return new Map(pairs.filter(([model, endpoint]) => model && endpoint));
}

/** The model id to send to a platform that isn't the domestic one. */
export function arkModelForModeration(modelId: string, moderated = isContentModerationOn()): string {
  return (!moderated && readUnmoderatedModels().get(modelId)) || modelId;
}
