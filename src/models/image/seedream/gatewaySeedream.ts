import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import type { QuoteRequest } from '../../contract/videoAdapter';
import { loadMediaBlob } from '../../media/loadMedia';
import { submitPaid } from '../../transport/deliveryOutcome';
import { apiRequest } from '../../transport/gateway';
import { referenceImagesOf, shortPrompt } from '../imageRequest';
import { buildSeedreamBody, embedReferences, readSeedreamImageResult } from './request';
import { seedreamSizeFor } from './sizes';

const log = createLog('SeedreamOfficial');

const path = '/v1/images/generations';

/** "doubao-seedream-…[o]": the maker's gateway hands these on in the official form. */
export const isGatewaySeedreamModel = (modelId: string) =>
  modelId.startsWith('doubao-seedream-') && modelId.endsWith('[o]');

async function loadReference(url: string): Promise<Blob> {
  const image = await loadMediaBlob(url);
  if (!image) throw new Error('参考图读取失败，请重新选择后再试');
  return image;
}

function bodyOf(request: ModelRequest, images: readonly string[]) {
  const { model, prompt, imageSize, aspectRatio } = request;
  const size = request.size || seedreamSizeFor(model, imageSize, aspectRatio);
  return buildSeedreamBody({ model, prompt, size, images });
}

export async function generateGatewaySeedreamImage(request: ModelRequest): Promise<string> {
  const loaded = await Promise.all(referenceImagesOf(request).map(loadReference));
  const body = bodyOf(request, await embedReferences(loaded));
  const { apiKey, apiEndpoint, order, debugResultId: resultId } = request;
  const { model, size, prompt } = body;
  log.info(`POST ${path}`, { resultId, model, size, images: loaded.length, prompt: shortPrompt(prompt) });
  const reply = await submitPaid(order, () =>
    apiRequest(makerBase(apiEndpoint) + path, apiKey, body, { resultId, stage: 'submit' }),
  );
  return readSeedreamImageResult(reply);
}

export function gatewaySeedreamQuoteRequest(request: ModelRequest): QuoteRequest {
  return { path, method: 'POST', body: bodyOf(request, referenceImagesOf(request)) };
}
