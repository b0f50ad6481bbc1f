import { readSetting, settingsKeys } from '@/common/settings';
import { arkBase } from '@/models/contract/endpoints';

/** Models whose references are registered elsewhere than their family's. */
const fixedLabels = new Map([['parlo-seedance-2-5-ht', 'parlo/sd-assets']]);

/** The channel that holds a run's hosted references; they are worthless to any other. Nothing where any address will do. */
export function getReferenceChannelLabel(
  modelId: string | undefined,
  { volcengineEndpoint }: { volcengineEndpoint?: string } = {},
): string | undefined {
  if (!modelId) return undefined;
  if (fixedLabels.has(modelId)) return fixedLabels.get(modelId);
  if (modelId.startsWith('parlo-seedance-')) return 'parlo/tavrel-realperson';
  if (!modelId.startsWith('volcengine-')) return undefined;
  return `volcengine/ark@${arkBase(volcengineEndpoint ?? readSetting(settingsKeys.volcengineEndpoint) ?? '')}`;
}
