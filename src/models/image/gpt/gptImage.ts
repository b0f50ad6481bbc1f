/*
 * Makes images through two gateway endpoints: a request with references becomes a multipart edit,
 * one without becomes a JSON generation. The exported makers state how many images they want, and
 * one shared path picks the call, looks for an error in the reply and reads the pictures from it.
 * Both calls are placed through submitPaid. An edit loads its pictures and builds its form before
 * that, so an unreadable reference fails before anything is ordered.
 */
import type { MultipartFile } from '@/common/bridge/gatewayApi';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import type { QuoteRequest } from '../../contract/videoAdapter';
import { extractImageUrlFromText } from '../../media/imageText';
import { errorIn } from '../../tasks/awaitOrder';
import { extractImageResult, extractImageResults, findImageInResponse } from '../../tasks/imageResult';
import { firstText } from '../../tasks/readFields';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { markOutcomeUnknown, submitPaid } from '../../transport/deliveryOutcome';
import { buildHttpError } from '../../transport/errors';
import { extraHeadersFor, hookFlag } from '../../transport/extraHeaders';
import { apiRequest, type GatewayReply } from '../../transport/gateway';
import { captureRequestId } from '../../transport/requestIds';
import { isSuccess } from '../../transport/sendRequest';
import { referenceImagesOf, shortPrompt } from '../imageRequest';
import {
  buildGptImageEditFields,
  buildGptImageGenerationBody,
  gptImageEditsPath,
  gptImageGenerationsPath,
} from './body';
import { fitForWeb, loadEditImages, postForm, toFiles } from './editForm';

const log = createLog('GptImage');
const requestLog = createLog('ApiRequest');

/** The number of images to make. The log marks orders of several. */
interface Wish {
  count: number;
  isBatch: boolean;
}

const lineOf = (path: string, { isBatch }: Wish) => `${path}${isBatch ? ' (batch)' : ''}`;

function loggedRequest(request: ModelRequest, url: string, { count, isBatch }: Wish) {
  const { debugRequestId: requestId, debugResultId: resultId } = request;
  return { requestId, resultId, url, ...(isBatch && { n: count }) };
}

async function generate(request: ModelRequest, wish: Wish): Promise<GatewayReply> {
  const url = productBase(request.apiEndpoint) + gptImageGenerationsPath;
  const body = buildGptImageGenerationBody(request, wish.count);
  // The prompt is shortened in a copy for the log; the body that is sent keeps it in full.
  log.info(`POST ${lineOf(gptImageGenerationsPath, wish)} payload`, {
    ...loggedRequest(request, url, wish),
    payload: { ...body, prompt: shortPrompt(body.prompt) },
  });
  const options = { resultId: request.debugResultId, stage: 'submit' } as const;
  return submitPaid(request.order, () => apiRequest(url, request.apiKey, body, options));
}

/**
 * Renames only the pictures, so the mask keeps its field name. It returns copies and leaves the
 * first form as it was.
 */
const asListed = (file: MultipartFile): MultipartFile =>
  file.fieldName === 'image' ? { ...file, fieldName: 'image[]' } : file;

async function edit(request: ModelRequest, references: readonly string[], wish: Wish): Promise<GatewayReply> {
  const url = productBase(request.apiEndpoint) + gptImageEditsPath;
  const { apiKey, debugResultId, mask } = request;
  // A mask is used for single images only; a batch is sent without one.
  const loaded = await loadEditImages(references, wish.isBatch ? undefined : mask);
  // Scaling happens on the web only. Other hosts send the pictures as they were loaded.
  const images = platformHost.kind === 'web' ? await fitForWeb(loaded) : loaded;
  const fields = buildGptImageEditFields(request, wish.count);
  // The log gets the length of the key, not the key itself.
  requestLog.info('request', { endpoint: url, keyLength: apiKey ? apiKey.length : '(empty)' });
  log.info(`POST ${lineOf(gptImageEditsPath, wish)} fields`, {
    ...loggedRequest(request, url, wish),
    fields: { ...fields, prompt: shortPrompt(request.prompt) },
    imageCount: images.images.length,
    hasMask: images.mask !== undefined,
  });
  const hookHeaders = extraHeadersFor(url);
  const headers = { Authorization: `Bearer ${apiKey}`, Accept: 'application/json', ...hookHeaders };
  const form = { url, headers, fields, files: await toFiles(images) };
  // Both posts run within one submitPaid call. The second follows only a 400 that complains of a
  // duplicate parameter, and it happens at most once. The status check comes after it, so an error
  // describes the last response.
  return submitPaid(request.order, async () => {
    let response = await postForm(form);
    // Some services take several images only as a list, and others know no lists.
    if (response.status === 400 && /duplicate.?parameter/i.test(response.text)) {
      response = await postForm({ ...form, files: form.files.map(asListed) });
    }
    const { status, statusText, text } = response;
    if (!isSuccess(response)) {
      const error = buildHttpError('POST', url, status, statusText, text, hookFlag(hookHeaders));
      // The message is changed on the same error object, so whatever else buildHttpError put on it
      // stays.
      error.message = `Generation failed: ${status} - ${error.message}`;
      throw error;
    }
    captureRequestId(debugResultId, response.headers);
    // An empty body is read as {}, which make then reports as a reply without a picture.
    return JSON.parse(text || '{}');
  });
}

/**
 * Tries the structured result first, then an address within a chat message, and searches the whole
 * reply last.
 */
function readImage(reply: GatewayReply): string | undefined {
  const said = firstText(reply, ['choices.0.message.content']) ?? '';
  return extractImageResult(reply) ?? extractImageUrlFromText(said) ?? findImageInResponse(reply);
}

async function make(request: ModelRequest, wish: Wish): Promise<string[]> {
  const references = referenceImagesOf(request);
  const isEdit = references.length > 0;
  const reply = await (isEdit ? edit(request, references, wish) : generate(request, wish));
  // A reply with a successful status can still carry an error in its body, so this check comes
  // before any picture is read.
  const error = errorIn(reply);
  if (error) throw new TaskFailedError(`Generation failed: ${error}`);
  // The flat() turns a missing picture into an empty list and a found one into a list of one, so
  // both kinds of order share the length check below.
  const images = wish.isBatch ? extractImageResults(reply) : [readImage(reply) ?? []].flat();
  if (images.length > 0) return images;
  const path = lineOf(isEdit ? gptImageEditsPath : gptImageGenerationsPath, wish);
  const topLevelKeys = Object.keys(reply ?? {}).slice(0, 16);
  log.warn(`${path} unparseable response`, { model: request.model, topLevelKeys, response: reply });
  const message = isEdit ? 'Unable to parse image URL from response' : '无法从响应中解析图片 URL';
  // The service answered without an error, so the order may have been carried out even though no
  // picture could be read. The error is marked accordingly and carries the reply as its data.
  throw markOutcomeUnknown(Object.assign(new Error(message), { data: reply }));
}

/** Makes one image from words or from references. A mask may protect parts of a reference. */
export async function generateGptImage(request: ModelRequest): Promise<string> {
  // The default only satisfies the type: make throws rather than return an empty list.
  const [image = ''] = await make(request, { count: 1, isBatch: false });
  return image;
}

/** The request's `n` images, bought with one request. */
export function generateGptImageBatch(request: ModelRequest): Promise<string[]> {
  // A fraction is rounded down and the result is at least 1: 2.7 asks for 2, while 0 or a missing
  // n asks for 1.
  return make(request, { count: Math.max(1, Math.floor(request.n ?? 1)), isBatch: true });
}

/** Priced as one image. */
export function gptImageQuoteRequest(request: ModelRequest): QuoteRequest {
  if (referenceImagesOf(request).length === 0) {
    return { path: gptImageGenerationsPath, method: 'POST', body: buildGptImageGenerationBody(request, 1) };
  }
  // The edit fields leave n out for a single image, so the quote adds it, as a number.
  return { path: gptImageEditsPath, method: 'POST', body: { ...buildGptImageEditFields(request, 1), n: 1 } };
}
