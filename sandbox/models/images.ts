import type { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkMedia, type MediaLimits } from '../media/limits';
import { makePicture } from '../media/picture';
import { json, type SandboxReply, type SandboxRequest } from '../router';
import type { AddSubmission } from '../submissions';
import { answerDecomposition, type DecompositionRequest, decompositionRequest } from '../workbenches/layers';
import { arkPlatforms } from './arkContent';
import {
  arkImageRequest,
  type EditRequest,
  editRequestOf,
  type ImageRequest,
  imageRequestOf,
} from './imageRequests';
import { type PictureFields, startPictures, wishOf } from './imageResult';

/** Pictures that travel in the body need no road to them. */
const addressesIn = ({ image = [] }: { model: string; image?: string | string[] }) =>
  [image].flat().filter(url => !url.startsWith('data:'));

/** Seedream's own rules for references. */
const seedreamPictures: MediaLimits = {
  megabytes: 30,
  edge: [15, Infinity],
  ratio: [1 / 16, 16],
  pixels: [1, 36_000_000],
};

/** A filter holds it back: the answer has the status of a success, and costs nothing. */
const isHeldBack = ({ model, prompt = '' }: { model: string; prompt?: string }) =>
  model.includes('seedream') && prompt.includes('违规画面');
const heldBack = {
  code: 'OutputImageSensitiveContentDetected',
  message: 'The request failed because the output image may contain sensitive information.',
};

const price = ({ n = 1, ...body }: { model: string; prompt?: string; n?: number }) =>
  isHeldBack(body) ? 0 : 0.04 * n;

/** The images API. Its answers hold the pictures or say where they are, as each model's maker does. */
export function addImageRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  async function answer(
    body: PictureFields & { model: string; n?: number; response_format?: string },
    request: SandboxRequest,
  ): Promise<SandboxReply> {
    if (isHeldBack(body)) return json({ data: [{ error: heldBack }] });
    const [first] = [body.image ?? []].flat();
    const wish = { ...wishOf(body), source: context.media.keepSent(first) };
    const { wishes, urls } = startPictures(context, request, body, wish, body.n);
    const isEmbedded = body.response_format === 'b64_json' || /^gpt-image.*\[o\]$/.test(body.model);
    const data = isEmbedded
      ? await Promise.all(
          wishes.map(async one => ({
            b64_json: (await makePicture(one, context.media.read)).toString('base64'),
          })),
        )
      : urls.map(url => ({ url }));
    return json({ ...(wish.format && { output_format: wish.format }), data });
  }

  addSubmission<ImageRequest | DecompositionRequest>('POST /v1/images/generations', {
    schema: request => {
      const { model, layer_decomposition: isSplit } = request.json();
      return isSplit ? decompositionRequest : imageRequestOf(model);
    },
    references: addressesIn,
    price,
    answer: (body, request) =>
      'layer_decomposition' in body ? answerDecomposition(context, body, request) : answer(body, request),
  });
  addSubmission<EditRequest>('POST /v1/images/edits', {
    schema: ({ headers }) => editRequestOf(headers['content-type']?.startsWith('multipart/') ?? false),
    price,
    answer,
  });
  // The Ark platform itself, below the base address that the installation names.
  for (const [base, platform] of arkPlatforms) {
    addSubmission<z.output<ReturnType<typeof arkImageRequest>>>(`POST ${base}/images/generations`, {
      schema: request => arkImageRequest(platform, request),
      invalidCode: 'InvalidParameter',
      references: addressesIn,
      inspect: ({ image = [] }) => checkMedia(context, [image].flat(), seedreamPictures),
      price,
      answer,
    });
  }
}
