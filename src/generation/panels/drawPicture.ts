import { getParloApiKey } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { isAssetReference } from '@/common/assetUrl';
import { collectTask, isPollType } from '@/generation/families/collectTask';
import { normalizeImageUrl } from '@/generation/families/image';
import { buildImageProviderRequest } from '@/generation/families/imageRequests';
import { saveToFileSystem } from '@/generation/results/mediaFiles';
import { downloadHeadersFor } from '@/generation/runner/modelAccess';
import { apiService } from '@/models/apiService/apiService';
import type { PollType } from '@/models/contract/generationParams';
import { isStoredTask, type StoredTask, storeTask } from '@/models/tasks/storedTask';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import type { GatewayAccess, OrderKind, OrderPayment } from '@/orders/records';
import { downloadError } from '@/storage/media/assetBytes';

/** A picture that was ordered and is paid for: whoever finds it asks for it before ordering again. */
export interface PictureTask extends StoredTask {
  pollType: PollType;
  /** The gateway's name for the model. */
  model: string;
}

export const isPictureTask = (value: unknown): value is PictureTask =>
  isStoredTask(value) && 'pollType' in value && isPollType(value.pollType) && 'model' in value;

export interface PictureOrder {
  /** The gateway's name for the model. */
  model: string;
  prompt: string;
  aspectRatio: string;
  references?: string[];
  seed?: number;
  temperature?: number;
  /** The id of the picture's purpose, under which the gateway's request is remembered. */
  resultId: string;
}

/** A picture's address, and the model that it was ordered from. */
export interface DrawnPicture {
  url: string;
  model: string;
}

/** Waits for a picture that was ordered. */
export async function collectDrawn(
  { taskId, pollType, model }: Pick<PictureTask, 'taskId' | 'pollType' | 'model'>,
  access: GatewayAccess,
): Promise<DrawnPicture> {
  const result = await collectTask(pollType, { ...access, taskId, model, prompt: '' });
  const url = 'media' in result ? result.media.mediaUrl : 'images' in result ? result.images[0] : undefined;
  if (!url) throw new TaskFailedError('图片生成结果格式错误，未返回可用图片地址');
  return { url, model };
}

/** An order of one picture, from any model. */
export const pictureOrder: OrderKind<PictureTask, DrawnPicture, string> = {
  name: 'picture',
  collect: collectDrawn,
  async keep({ url, model }, { id }) {
    // The host has stored the picture already.
    if (isAssetReference(url)) return url;
    const headers = downloadHeadersFor(url, model, getParloApiKey() ?? '');
    const saved = await saveToFileSystem(id, url, 'image', { headers });
    if (saved.success) return saved.assetUrl;
    throw downloadError(saved.error);
  },
};

/** Orders a picture. Models that answer with the picture itself name no task. */
export async function sendPicture(
  { accepted, accountId, ...payment }: OrderPayment<PictureTask>,
  { model, aspectRatio, prompt, references = [], seed, temperature, resultId }: PictureOrder,
): Promise<DrawnPicture> {
  let noted: Promise<void> | undefined;
  const request = buildImageProviderRequest({
    ...payment,
    apiProvider: 'parlo',
    model,
    prompt,
    aspectRatio,
    resolvedImages: references,
    taskType: references.length > 0 ? 'IMG2IMG' : 'TXT2IMG',
    resultId,
    debugResultId: resultId,
    onTaskStart: (_, taskId, { pollType }) => {
      noted = accepted({ ...storeTask(taskId, accountId), pollType, model });
    },
  });
  try {
    const answer = await apiService.generateImage({
      ...request,
      ...(seed !== undefined && { seed }),
      ...(temperature !== undefined && { temperature }),
    });
    const url = isAssetReference(answer) ? answer : normalizeImageUrl(answer);
    if (!url) throw new Error('图片生成结果格式错误，未返回可用图片地址');
    return { url, model };
  } finally {
    await noted;
    announceBalanceChange();
  }
}
