import { wait } from '@/common/async';
import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { codedError } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { markOutcomeText, submitPaid } from '../transport/deliveryOutcome';
import { sendFromPage } from '../transport/sendRequest';

export const emptyTranscriptCode = 'TRANSCRIPT_EMPTY';

export interface TranscribeRequest {
  baseUrl: string;
  apiKey: string;
  audio: Blob;
  fileName: string;
  model?: string;
  language?: string;
}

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

const isSegment = (value: unknown): value is TranscriptSegment =>
  isRecord(value) &&
  typeof value.text === 'string' &&
  Number.isFinite(value.start) &&
  Number.isFinite(value.end);

/**
 * The timed speech of one file; a file without any fails with `emptyTranscriptCode`. It is paid for, so it is sent
 * again only when the gateway has surely not taken it.
 */
export async function transcribeAudio(
  request: TranscribeRequest,
): Promise<{ segments: TranscriptSegment[] }> {
  const { baseUrl, apiKey, audio, fileName, model = 'whisper-large', language } = request;
  const body = new FormData();
  body.set('file', audio, fileName);
  body.set('model', model);
  body.set('response_format', 'verbose_json');
  if (language) body.set('language', language);
  const url = `${baseUrl.replace(/\/$/, '')}/v1/audio/transcriptions`;
  const headers = { Authorization: `Bearer ${apiKey}` };
  const send = () => submitPaid(() => sendFromPage({ url, method: 'POST', headers, body, stage: 'submit' }));

  const first = await send();
  const { status, statusText, text } = first.status === 429 ? await wait(1000).then(send) : first;
  if (status < 200 || status >= 300) {
    const message = describeTranscriptionError(status, statusText, text);
    throw new Error(status >= 500 || status === 408 ? markOutcomeText(message) : message);
  }
  const { segments } = parsed(text);
  if (!Array.isArray(segments)) throw new Error(markOutcomeText('字幕识别失败，请稍后重试。'));
  const spoken = segments.filter(isSegment).map(({ text, start, end }) => ({ text, start, end }));
  if (spoken.length === 0) throw codedError(emptyTranscriptCode, '没有识别到人声');
  return { segments: spoken };
}
