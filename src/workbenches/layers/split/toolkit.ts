import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage } from '@/common/errors';
import { generateImage } from '@/generation/families/image';
import type { GenerationTaskState } from '@/generation/records';
import { taskRecordOf } from '@/generation/runner/taskState';
import type { StartedTask } from '@/models/contract/generationParams';
import { runMediaJob } from '@/models/media/runMediaJob';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { classifyDeliveryOutcome } from '@/models/transport/deliveryOutcome';
import type { PaidOrder } from '@/models/transport/paidOrder';
import type { OrderPayment } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import type { PixelSize } from '@/storage/media/naturalSize';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import { outputRatio } from '../../pictureRuns/outputRatio';
import type { NativeLayer } from '../stack/records';
import { layerAnswer, layerPainting, wishOf } from '../work/orders';
import { prepareBaseImage, reencodeUnderByteCap } from './baseImage';
import { accessOf, type LayerSplitChannel } from './channel';
import {
  describeImageForLog,
  logExchange,
  logSplitShot,
  logSplitStart,
  logSplitVerdict,
} from './diagnostics';
import { requestNativeLayerDecomposition } from './nativeSplit';

interface SplitOrder {
  picture: Blob;
  /** Where the picture comes from, for the log. */
  source?: string;
  prompt?: string;
}

/**
 * How splits and edits reach the models. A repeated call is answered from the first order until its run has ended well.
 */
export interface LayerSplitToolkit {
  /**
   * Takes a picture apart. Answers the layers from the lowest up, with links to their pictures, which are still to be
   * stored. Absent where the model can't do that.
   */
  splitNatively?(request: SplitOrder): Promise<NativeLayer[]>;
  /** Paints the picture anew, in its own ratio. Answers the new file's address. */
  generateImage(request: PaintingRequest): Promise<string>;
}

interface PaintingRequest {
  prompt: string;
  picture: Blob;
  /** Identifies the order in place of the picture, where each attempt composes that anew with its surroundings. */
  wanted?: string;
}

interface ToolkitOptions {
  channel: LayerSplitChannel;
  nodeId: string;
  orders: OrderRun;
  /** The size of new pictures: "1K" or "2K". */
  imageSize: string;
  /** The place that the request came from, for the log. */
  entry: string;
}

export function buildLayerSplitToolkit(options: ToolkitOptions): LayerSplitToolkit {
  const { channel, nodeId, orders, imageSize, entry } = options;

  /**
   * Refuses a run of another account at once. Waiting for that account would lock the layers; its orders stay there for
   * it.
   */
  function refuseOtherAccount() {
    const { accountId } = orders;
    if (isOfOtherAccount({ accountId })) throw new Error(`这是账号 ${accountId} 的任务，请登录该账号后重试`);
  }

  async function sendSplit({ picture, source = '重绘结果', prompt }: SplitOrder, order: PaidOrder) {
    const access = accessOf(channel);
    const base = await prepareBaseImage(await runMediaJob('picture', picture));
    const total = base.isReencoded ? 1 : 2;

    async function send(sent: Blob, index: number, reason?: string) {
      const sentSize: PixelSize = await readImageBlobSize(sent);
      const form = base.isReencoded || index > 1 ? 'reencoded' : 'as-is';
      const image = await blobToDataUrl(sent);
      if (index === 1) logSplitStart(entry, source, image);
      logSplitShot({ index, total, form, entry, image, size: sentSize, reason });
      return requestNativeLayerDecomposition({
        model: channel.apiModelId,
        payment: { ...access, order, debugResultId: nodeId },
        image,
        prompt,
        size: imageSize,
        sentSize,
      });
    }

    let refusal: unknown;
    try {
      const layers = await send(base.picture, 1);
      logSplitVerdict({ kind: 'ok' });
      return layers;
    } catch (error) {
      // Only a request that was surely not carried out may be repeated, and only if another form of the picture could
      // help.
      const isRefused = classifyDeliveryOutcome(error) === 'rejected' && /image/i.test(errorMessage(error));
      if (!isRefused || base.isReencoded) {
        const why = isRefused
          ? '这一发发的已经是本地重编码后的 PNG/JPEG，再转一遍还是同一份'
          : '报错与 image 参数无关（额度 / 鉴权 / 限流一类），转格式照样挂，不白烧一次请求';
        logSplitVerdict({ kind: 'no-retry', firstError: error, why });
        throw error;
      }
      refusal = error;
    }
    const other = await reencodeUnderByteCap(base.picture, {
      preferPng: base.picture.type !== 'image/jpeg',
    }).catch(error => {
      const why = `本地重编码失败，无从兜底：${errorMessage(error)}`;
      logSplitVerdict({ kind: 'no-retry', firstError: refusal, why });
      throw refusal;
    });
    try {
      const layers = await send(other, 2, `第 1 发（原样）被拒：${errorMessage(refusal)}`);
      logSplitVerdict({ kind: 'reencode-ok', firstError: refusal });
      return layers;
    } catch (error) {
      logSplitVerdict({ kind: 'both-failed', firstError: refusal, reencodeError: error });
      throw error;
    }
  }

  async function splitNatively(request: SplitOrder) {
    refuseOtherAccount();
    const wish = await wishOf(request.picture, channel.modelId, imageSize, request.prompt);
    return orders.order(layerAnswer, { wish, send: ({ order }) => sendSplit(request, order) });
  }

  async function sendPainting(
    { prompt, picture }: PaintingRequest,
    { order, accepted }: OrderPayment<GenerationTaskState>,
  ): Promise<string> {
    const size = await readImageBlobSize(picture);
    const image = await blobToDataUrl(picture);
    let noted: Promise<void> | undefined;
    const params = {
      ...accessOf(channel),
      order,
      resultId: nodeId,
      onTaskStart: (id: string, taskId: string, task: StartedTask) => {
        noted = accepted(taskRecordOf(id, taskId, task));
      },
      apiProvider: channel.apiProvider,
      model: channel.apiModelId,
      prompt,
      aspectRatio: outputRatio(channel.modelId, size),
      imageSize,
      format: 'png',
      taskType: 'IMG2IMG' as const,
      debugResultId: nodeId,
    };
    const { url } = await logExchange(
      '差分生图',
      { model: params.model, size: imageSize, aspectRatio: params.aspectRatio, prompt, image },
      () => generateImage({ ...params, resolvedImages: [image] }),
      answer => describeImageForLog(answer.url),
    ).finally(() => noted);
    return url;
  }

  return {
    ...(channel.supportsNativeSplit && { splitNatively }),

    async generateImage(request) {
      refuseOtherAccount();
      const { picture, prompt, wanted } = request;
      const wish = await wishOf(wanted ?? picture, channel.modelId, imageSize, wanted ? undefined : prompt);
      return orders.order(layerPainting, { wish, send: payment => sendPainting(request, payment) });
    },
  };
}
