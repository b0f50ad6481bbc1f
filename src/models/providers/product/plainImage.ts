/*
 * Makes images through the generations route, for models whose bodies differ in a few fields.
 * `bodyOf` picks those fields by model name and loads the references before the paid post, so an
 * unreadable one stops the run first. The reply gives either the image at once or a task id to
 * poll.
 */
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { upstreamName } from '../../contract/upstreamName';
import { referenceImagesOf } from '../../image/imageRequest';
import { acceptedId, awaitOrder } from '../../tasks/awaitOrder';
import { extractImageResult } from '../../tasks/imageResult';
import { pollImageTask } from '../../tasks/imageTask';
import { firstId } from '../../tasks/readFields';
import { postPaid } from '../../transport/gateway';
import { inlineImage } from './inlineImage';

/** Keeps the size of the image that it edits, and takes one only. */
const editModel = 'qwen-image-edit-2509';

/**
 * Found anywhere in the name, so `jimeng-4.5` and `doubao-seedream-4-0-250828` both fit.
 */
const takesManyImages = (model: string) => /doubao|jimeng/.test(model);

async function bodyOf(request: ModelRequest) {
  const { model, prompt, size, aspectRatio, imageSize } = request;
  const isMany = takesManyImages(model);
  // An undefined end keeps the whole list; the other models get one reference at most.
  const references = referenceImagesOf(request).slice(0, isMany ? undefined : 1);
  const images = await Promise.all(references.map(inlineImage));
  // Spreading false adds nothing, so a field that doesn't apply is absent from the body. With size
  // `1024x1024` and ratio `1:1`, `z-image-turbo` gets only the size and the edit model neither.
  // One image goes as a string, several as a list.
  return {
    model: upstreamName(model),
    prompt,
    ...(model === 'z-image-turbo' && { n: 1, watermark: false, prompt_extend: true }),
    ...(isMany && { watermark: false }),
    ...(images.length > 0 && { image: images.length === 1 ? images[0] : images }),
    ...(model !== editModel && (size ? { size } : aspectRatio && { aspectRatio })),
    ...(imageSize && { imageSize }),
  };
}

/** Makes an image with the models that share the plain form of the images API. */
export async function generatePlainImage(request: ModelRequest): Promise<string> {
  const { apiKey, apiEndpoint, onProgress } = request;
  const base = productBase(apiEndpoint);
  const body = await bodyOf(request);
  const reply = await postPaid(`${base}/v1/images/generations`, request, body);
  const image = extractImageResult(reply);
  if (image) return image;
  const taskId = acceptedId(firstId(reply, ['data.id', 'id']), 'API 响应格式错误', reply);
  return awaitOrder(request, taskId, 'draw-image', () => pollImageTask(taskId, apiKey, base, { onProgress }));
}
