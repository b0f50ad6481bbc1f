/*
 * Turns a request into a job on the draw route and waits for its image. References are uploaded
 * first because the body carries them as addresses, then the paid post goes out. A reply that
 * already holds an image ends the run; otherwise its task id goes to `awaitOrder`, together with
 * the polling as a function.
 */
import { maskSecrets } from '@/common/redact';
import { productBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { nonEmpty } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import { referenceImagesOf } from '../../image/imageRequest';
import { uploadReferenceList } from '../../media/hosting';
import { cosUploadService } from '../../media/uploadService';
import { acceptedId, awaitOrder } from '../../tasks/awaitOrder';
import { extractImageResult } from '../../tasks/imageResult';
import { pollImageTask } from '../../tasks/imageTask';
import { firstId } from '../../tasks/readFields';
import { postPaid } from '../../transport/gateway';

/** Makes an image as a task of the draw path. */
export async function generateDrawnImage(request: ModelRequest): Promise<string> {
  const { model, prompt, aspectRatio, imageSize, temperature } = request;
  const { apiKey, apiEndpoint, onProgress } = request;
  const base = productBase(apiEndpoint);
  const urls = await uploadReferenceList(referenceImagesOf(request), cosUploadService, 'nano_input');
  // An empty ratio or size falls back like a missing one, to `auto` and `1K`. Temperature is
  // tested by type, so that 0 is sent and not taken for absent.
  const body = {
    model: upstreamName(model),
    prompt,
    aspectRatio: aspectRatio || 'auto',
    imageSize: imageSize || '1K',
    urls: nonEmpty(urls),
    ...(typeof temperature === 'number' && { temperature }),
    // The answer comes at once; the result is asked for.
    webHook: '-1',
    shutProgress: false,
  };
  const reply = await postPaid(`${base}/v1/draw/nano-banana`, request, body);
  const image = extractImageResult(reply);
  if (image) return image;
  // `data.task_id` is preferred to a plain `id`. The reply is masked because the error text quotes
  // it whole.
  const taskId = acceptedId(
    firstId(reply, ['data.task_id', 'data.id', 'id', 'task_id']),
    `Nano Banana API 响应格式错误: ${maskSecrets(JSON.stringify(reply))}`,
    reply,
  );
  return awaitOrder(request, taskId, 'draw-image', () => pollImageTask(taskId, apiKey, base, { onProgress }));
}
