/*
 * Orders Midjourney images from a relay and waits for them. The prompt is submitted as a paid
 * request, the reply is turned into a task id or a reason for refusal, and the task is then polled
 * until it has pictures or fails. A finished task may list separate images or give one grid, which
 * is split.
 */
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import type { QuoteRequest } from '../../contract/videoAdapter';
import { acceptedId, awaitOrder } from '../../tasks/awaitOrder';
import { firstId, firstText, valueAt } from '../../tasks/readFields';
import { pollUntilDone } from '../../tasks/schedule';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { isRefusedQuery } from '../../tasks/taskQuery';
import { fetchJsonWithRetry, type GatewayReply, postPaid } from '../../transport/gateway';
import { wrapError } from '../../transport/wrapError';
import { buildMjImaginePrompt } from './prompt';
import { splitMidjourneyGrid } from './splitGrid';

const log = createLog('Midjourney imagine');

const submitPath = '/mj/submit/imagine';

export const isMjImagineModel = (modelId: string) => modelId === 'mj_imagine';

/** Submitted, there already, or waiting in the relay's queue: each is paid for. */
const acceptedCodes = [1, 21, 22];

/** The id of an order that the relay has taken; else why it hasn't. */
export function readMjTaskId(reply: GatewayReply): string {
  const code = valueAt(reply, 'code');
  // A reply without a code also passes, but acceptedId still has to find an id in one of the three
  // places.
  if (code === undefined || acceptedCodes.includes(code as number)) {
    return acceptedId(firstId(reply, ['data.result', 'result', 'taskId']), '提交失败：未返回任务编号', {});
  }
  if (code === 24) {
    const word = firstText(reply, ['properties.bannedWord']);
    throw new TaskFailedError(`提示词可能包含敏感词${word ? `：${word}` : ''}`);
  }
  if (code === 23) throw new TaskFailedError('队列已满，请稍后重试');
  throw new TaskFailedError(`提交失败：${firstText(reply, ['description']) ?? `code=${code}`}`);
}

async function readImages(reply: GatewayReply, taskId: string): Promise<string[]> {
  const listed: unknown[] = Array.isArray(reply.imageUrls) ? reply.imageUrls : [];
  // Entries without an address are dropped. Only when none is left is the single imageUrl taken as
  // a grid and split.
  const urls = listed.flatMap(image => firstText(image, ['url']) ?? []);
  if (urls.length > 0) return urls;
  const grid = firstText(reply, ['imageUrl']);
  if (!grid) throw new Error(`任务已成功，但未返回图片 URL（任务 ${taskId}）`);
  return splitMidjourneyGrid(grid, taskId);
}

/** Waits for all images of an order. */
export function pollMjImagine(
  base: string,
  taskId: string,
  { apiKey, onProgress }: Pick<ModelRequest, 'apiKey' | 'onProgress'>,
): Promise<string[]> {
  const url = `${base}/mj/task/${encodeURIComponent(taskId)}/fetch`;
  const headers = { Authorization: `Bearer ${apiKey}`, Accept: 'application/json' };
  // Shared by ask and the polling loop, which gets a function and so reads the latest failure
  // rather than this empty start.
  let lastError = '';

  async function ask(): Promise<string[] | undefined> {
    let reply: GatewayReply;
    try {
      reply = await fetchJsonWithRetry(url, { headers }, { stage: 'poll' });
    } catch (cause) {
      lastError = errorMessage(cause);
      // Returning undefined means asking again later. A failed query says nothing about the task
      // itself, so only a refused one ends the wait.
      if (!isRefusedQuery(cause)) return undefined;
      throw wrapError(cause, `查询任务失败（任务 ${taskId}）：${lastError}`);
    }
    // parseInt reads '45%' as 45. A missing or unreadable value gives NaN, which is skipped along
    // with 0.
    const progress = Number.parseInt(reply.progress, 10);
    if (progress) onProgress?.(progress);
    if (reply.status === 'FAILURE') {
      throw new TaskFailedError(
        `生成失败（任务 ${taskId}）：${firstText(reply, ['failReason']) ?? '未知原因'}`,
      );
    }
    // Any status other than the two final ones keeps the polling going.
    if (reply.status !== 'SUCCESS') return undefined;
    const images = await readImages(reply, taskId);
    // Reported only after the images are read, because a successful task without an address still
    // throws.
    onProgress?.(100);
    return images;
  }

  return pollUntilDone({ kind: 'image', ask, lastError: () => lastError });
}

/** Usually four images: the model makes no fewer. */
export async function generateMjImagineImages(request: ModelRequest): Promise<string[]> {
  // A blank prompt is refused before anything is ordered.
  if (!request.prompt.trim()) throw new Error('请输入提示词');
  const base = makerBase(request.apiEndpoint);
  const body = { prompt: buildMjImaginePrompt(request) };
  log.info(`POST ${base}${submitPath}`, body);
  const reply = await postPaid(base + submitPath, request, body);
  const taskId = readMjTaskId(reply);
  return awaitOrder(request, taskId, 'mj-imagine', () => pollMjImagine(base, taskId, request));
}

export function mjImagineQuoteRequest(request: ModelRequest): QuoteRequest {
  // Uses the same path and prompt builder as the order, so the price is asked for the very prompt
  // that would be sent.
  return { path: submitPath, method: 'POST', body: { prompt: buildMjImaginePrompt(request) } };
}
