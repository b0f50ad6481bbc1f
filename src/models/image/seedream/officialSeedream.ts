import { installationAddresses } from '@/common/installation';
import { orderUnderKnownName } from '../../ark/modelNames';
import { arkModelForModeration } from '../../ark/moderation';
import { isInOverseasBucket, readOverseasTosConfig } from '../../ark/overseasStorage';
import { arkBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { mediaUrlToBlob } from '../../media/loadMedia';
import { classifyDeliveryOutcome, markIfUnknown } from '../../transport/deliveryOutcome';
import { statusOf } from '../../transport/errors';
import { apiRequest } from '../../transport/gateway';
import { withHttpRetry } from '../../transport/retry';
import { buildSeedreamBody, embedReferences, readSeedreamImageResult } from './request';
import { seedreamSizeFor } from './sizes';

type OfficialRequest = Pick<
  ModelRequest,
  'apiKey' | 'apiEndpoint' | 'order' | 'model' | 'prompt' | 'imageSize' | 'aspectRatio' | 'referenceImages'
>;

/** Every accepted request is charged: only what surely wasn't accepted may be sent again. */
const wasNotAccepted = (error: unknown) =>
  classifyDeliveryOutcome(error) === 'not-delivered' || statusOf(error) === 429;

/** "doubao-seedream-4-5-251128": overseas the same models go by shorter names, which the catalogue has. */
const domesticName = (model: string) => model.replace(/^(dola-)?seedream/, 'doubao-seedream');

/** Makes an image on the Ark platform itself, with the user's own key. */
export async function generateSeedreamOfficialImage(request: OfficialRequest): Promise<string> {
  const { apiKey, prompt, imageSize, aspectRatio, referenceImages = [] } = request;
  const base = arkBase(request.apiEndpoint);
  const isDomestic = base === installationAddresses().arkBase;
  const storage = isDomestic ? undefined : readOverseasTosConfig();
  const references = referenceImages.filter(Boolean);
  const isHosted = (url: string) => storage !== undefined && isInOverseasBucket(url, storage);
  const files = await Promise.all(references.filter(url => !isHosted(url)).map(mediaUrlToBlob));
  const embedded = await embedReferences(files);

  const content = {
    prompt,
    size: seedreamSizeFor(request.model, imageSize, aspectRatio),
    images: references.map(url => (isHosted(url) ? url : (embedded.shift() ?? url))),
  };
  function order(model: string) {
    const body = buildSeedreamBody({ ...content, model });
    const send = () => apiRequest(`${base}/images/generations`, apiKey, body, { stage: 'submit' });
    return withHttpRetry(send, { isTransient: wasNotAccepted, stage: 'submit' });
  }
  const names = isDomestic
    ? [domesticName(request.model), request.model]
    : [arkModelForModeration(request.model)];
  await request.order.leaves();
  const reply = await orderUnderKnownName(names, order).catch(error => {
    throw markIfUnknown(error);
  });
  return readSeedreamImageResult(reply);
}
