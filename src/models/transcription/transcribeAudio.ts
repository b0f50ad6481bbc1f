import { wait } from '@/common/async';
import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { isRecord } from '@/common/isRecord';
import { mediaExtensionForType } from '@/storage/assets/persistMedia';
import { upstreamName } from '../contract/upstreamName';
import { classifyDeliveryOutcome, markIfUnknown } from '../transport/deliveryOutcome';
import { markOutcomeText } from '../transport/failure';
import type { PaidOrder } from '../transport/paidOrder';
import { isSuccess, sendFromPage, type TransportResponse } from '../transport/sendRequest';
import { buildSrt, emptyTranscriptError } from './transcript';

export interface TranscribeRequest {
  baseUrl: string;
  apiKey: string;
  audio: Blob;
  /** The address or file name that the audio came from. It names the upload. */
  sourceUrl: string;
  model?: string;
  language?: string;
  signal?: AbortSignal;
  order: PaidOrder;
  fetchImpl?: typeof fetch;
  maxAttempts?: number;
  retryDelayMs?: number;
}

export interface TranscriptionResult {
  srt: string;
  segments: TranscriptSegment[];
  /** The audio's length, when the service tells it. */
  sourceDurationSec?: number;
}

/** The video editor, and with it the window, stays open until a recognition has ended. */
const timeoutMs = 10 * 60_000;

const plainFailure = '字幕识别失败，请稍后重试。';

function parsed(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

export function describeTranscriptionError(status: number, statusText: string, body: string): string {
  if (status === 504 || /gateway\s*time-?out/i.test(body)) {
    return '字幕识别超时了（504），上游没能按时返回。稍等一下再点重新识别。';
  }
  if (status === 502 || status === 503) return `字幕识别服务暂时不可用（${status}），稍后重试。`;
  if (status === 429) return '请求太频繁（429），歇一下再试。';
  const { error } = parsed(body);
  const said = isRecord(error) && typeof error.message === 'string' && error.message ? error.message : body;
  const detail = /<html|<!doctype|<\/?\w+>/i.test(body) ? '' : said.replace(/\s+/g, ' ').trim().slice(0, 120);
  return `字幕识别失败: ${status} ${detail || statusText}`.trim();
}

/** The service tells the format by the extension, and the bytes know theirs better than their address. */
function uploadName({ sourceUrl, audio }: TranscribeRequest): string {
  const [, stem = 'audio', extension = 'wav'] = /^[^?#]*?([\w-]+)\.(\w+)(?:$|[?#])/.exec(sourceUrl) ?? [];
  return `${stem}.${mediaExtensionForType(audio.type) ?? extension}`;
}

function send(request: TranscribeRequest): Promise<TransportResponse> {
  const { baseUrl, apiKey, audio, model, language, signal, fetchImpl } = request;
  const body = new FormData();
  body.set('file', audio, uploadName(request));
  body.set('model', upstreamName(model || 'whisper-large'));
  body.set('response_format', 'verbose_json');
  if (language) body.set('language', language);
  const url = `${baseUrl.replace(/\/$/, '')}/v1/audio/transcriptions`;
  const headers = { Authorization: `Bearer ${apiKey}` };
  return sendFromPage({ url, method: 'POST', headers, body, signal, timeoutMs, stage: 'submit' }, fetchImpl);
}

const isSegment = (value: unknown): value is TranscriptSegment =>
  isRecord(value) &&
  typeof value.text === 'string' &&
  Number.isFinite(value.start) &&
  Number.isFinite(value.end);

function readReply(reply: TransportResponse): TranscriptionResult {
  if (!isSuccess(reply)) {
    const message = describeTranscriptionError(reply.status, reply.statusText, reply.text);
    throw new Error(classifyDeliveryOutcome(reply) === 'unknown' ? markOutcomeText(message) : message);
  }
  const { segments: heard, text, duration } = parsed(reply.text);
  // For silence some services leave the list out. Any other answer without one is not understood, yet paid for.
  if (!Array.isArray(heard) && text !== '') throw new Error(markOutcomeText(plainFailure));
  const segments = (Array.isArray(heard) ? heard : [])
    .filter(isSegment)
    .map(({ text, start, end }) => ({ text: text.trim(), start, end }))
    .filter(({ text }) => text);
  if (segments.length === 0) throw emptyTranscriptError();
  const seconds = Number(duration);
  return { srt: buildSrt(segments), segments, ...(seconds > 0 && { sourceDurationSec: seconds }) };
}

/**
 * The timed speech of one file; a file without any fails with `emptyTranscriptCode`. It is paid for, so it is sent
 * again only when the gateway has surely not taken it.
 */
export async function transcribeAudio(request: TranscribeRequest): Promise<TranscriptionResult> {
  const { signal, maxAttempts = 2, retryDelayMs = 1000 } = request;
  function stopIfCancelled() {
    if (signal?.aborted) throw new Error('已取消');
  }
  await request.order.leaves();
  for (let attempt = 1; attempt <= maxAttempts; attempt++) {
    stopIfCancelled();
    const isLast = attempt + 1 > maxAttempts;
    const reply = await send(request).catch(error => {
      stopIfCancelled();
      if (isLast || classifyDeliveryOutcome(error) !== 'not-delivered') throw markIfUnknown(error);
    });
    if (reply && (isLast || reply.status !== 429)) return readReply(reply);
    await wait(retryDelayMs, signal).catch(stopIfCancelled);
  }
  throw new Error(plainFailure);
}
