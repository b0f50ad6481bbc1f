import { readSetting, settingsKeys } from '@/common/settings';
import { arkBase } from '@/models/contract/endpoints';
import { getModelConfig } from '@/models/definitions/modelConfigs';

/** The channel that holds a run's hosted references; they are worthless to any other. Nothing where any address will do. */
export function getReferenceChannelLabel(
  modelId: string | undefined,
  { volcengineEndpoint }: { volcengineEndpoint?: string } = {},
): string | undefined {
  const { providers, referenceChannel } = getModelConfig(modelId ?? '') ?? {};
  if (!providers?.volcengine) return referenceChannel;
  return `volcengine/ark@${arkBase(volcengineEndpoint ?? readSetting(settingsKeys.volcengineEndpoint) ?? '')}`;
}
