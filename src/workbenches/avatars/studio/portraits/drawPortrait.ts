import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { generateImage } from '@/generation/families/image';
import type { DrawnPicture } from '@/generation/panels/drawPicture';
import { pickResolution, supportedResolutions } from '@/generation/rules/resolution';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { storeTask } from '@/models/tasks/storedTask';
import type { OrderPayment } from '@/orders/records';
import type { PortraitTask } from '../records';

export interface PortraitOrder {
  /** The internal id. */
  model: string;
  prompt: string;
  aspectRatio: string;
  imageSize?: string;
  referenceImages?: string[];
}

/** Orders one portrait, and answers its address at the gateway. */
export async function sendPortrait(
  { accepted, accountId, ...payment }: OrderPayment<PortraitTask>,
  { model: modelId, prompt, aspectRatio, imageSize, referenceImages = [] }: PortraitOrder,
): Promise<DrawnPicture> {
  const config = getModelConfig(modelId);
  if (!config) throw new Error('所选分组不可用');
  const model = resolveModelRoute(modelId, config, 'parlo').apiModelId;
  let noted: Promise<void> | undefined;
  try {
    const { url } = await generateImage({
      ...payment,
      apiProvider: 'parlo',
      model,
      prompt,
      aspectRatio,
      imageSize: pickResolution(imageSize, supportedResolutions(config.supportedSizes)),
      taskType: referenceImages.length > 0 ? 'IMG2IMG' : 'TXT2IMG',
      resolvedImages: referenceImages,
      onTaskStart(_resultId, taskId, { pollType }) {
        noted = accepted({ ...storeTask(taskId, accountId), pollType, model });
      },
    });
    return { url, model };
  } finally {
    await noted;
    announceBalanceChange();
  }
}
