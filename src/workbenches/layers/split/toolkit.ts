import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage } from '@/common/errors';
import { generateImage } from '@/generation/families/image';
import { classifyDeliveryOutcome } from '@/models/transport/deliveryOutcome';
import type { PixelSize } from '@/storage/media/naturalSize';
import { readImageBlobSize } from '@/storage/media/naturalSize';
import { outputRatio } from '../../imageTools/jobs/outputRatio';
import type { NativeLayer } from '../stack/records';
import { prepareBaseImage, reencodeUnderByteCap } from './baseImage';
import type { LayerSplitChannel } from './channel';
import { describeAddress, describePicture, logExchange, logSplitShot, logSplitVerdict } from './diagnostics';
import { requestNativeLayerDecomposition } from './nativeSplit';
import { fetchResult } from './pictures';

/** How splits and edits reach the models. Each call is paid once. */
export interface LayerSplitToolkit {
  /** Absent where the model can't take a picture apart. The lowest layer comes first. */
  splitNatively?(request: { picture: Blob; prompt?: string }): Promise<NativeLayer[]>;
  /** Paints the picture anew, in its own ratio. */
  generateImage(request: { prompt: string; picture: Blob }): Promise<Blob>;
}

interface ToolkitOptions {
  channel: LayerSplitChannel;
  nodeId: string;
  /** "1K" or "2K". */
  imageSize: string;
  /** Who asks, for the log. */
  entry: string;
}

export function buildLayerSplitToolkit(options: ToolkitOptions): LayerSplitToolkit {
  const { channel, nodeId, imageSize, entry } = options;

  async function splitNatively({ picture, prompt }: { picture: Blob; prompt?: string }) {
    const base = await prepareBaseImage(picture);
    const total = base.isReencoded ? 1 : 2;

    async function send(sent: Blob, index: number, reason?: string) {
      const sentSize: PixelSize = await readImageBlobSize(sent);
      const form = base.isReencoded || index > 1 ? 'reencoded' : 'as-is';
      logSplitShot({ index, total, form, entry, picture: sent, size: sentSize, reason });
      const image = await blobToDataUrl(sent);
      return requestNativeLayerDecomposition({ channel, image, prompt, size: imageSize, sentSize, nodeId });
    }

    let refusal: unknown;
    try {
      const layers = await send(base.picture, 1);
      logSplitVerdict('ok');
      return layers;
    } catch (error) {
      // Only what was surely not carried out may be sent again, and only another picture could help.
      const isRefused = classifyDeliveryOutcome(error) === 'rejected';
      if (!isRefused || base.isReencoded || !/image/i.test(errorMessage(error))) {
        logSplitVerdict('no-retry', error);
        throw error;
      }
      refusal = error;
    }
    const other = await reencodeUnderByteCap(base.picture, {
      preferPng: base.picture.type !== 'image/jpeg',
    }).catch(error => {
      logSplitVerdict('no-retry', refusal, error);
      throw refusal;
    });
    try {
      const layers = await send(other, 2, `第 1 发（原样）被拒：${errorMessage(refusal)}`);
      logSplitVerdict('reencode-ok', refusal);
      return layers;
    } catch (error) {
      logSplitVerdict('both-failed', refusal, error);
      throw error;
    }
  }

  return {
    ...(channel.supportsNativeSplit && { splitNatively }),

    async generateImage({ prompt, picture }) {
      const size = await readImageBlobSize(picture);
      const params = {
        apiKey: channel.apiKey,
        apiEndpoint: channel.apiEndpoint,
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
        { model: params.model, size: imageSize, prompt, image: `<${describePicture(picture)}>` },
        async () => generateImage({ ...params, resolvedImages: [await blobToDataUrl(picture)] }),
        answer => describeAddress(answer.url),
      );
      return fetchResult(url);
    },
  };
}
