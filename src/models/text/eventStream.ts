import { maskSecrets } from '@/common/redact';
import { parseJson } from '../tasks/readFields';
import { TaskFailedError } from '../tasks/taskFailedError';
import type { GatewayReply } from '../transport/gateway';
import { throwLostConnection } from '../transport/gatewayFetch';

/** Reasoning may take long, but it arrives in pieces too. */
const stallMs = 180_000;

/** The upstream has been silent for so long that no more is expected of it. */
export class StalledStream extends Error {
  override name = 'StalledStream';
  override message = 'AI 服务中途没有了回应';
}

/** The upstream has said why there is no answer, in a reply that began well. */
export class UpstreamFailure extends TaskFailedError {
  override name = 'UpstreamFailure';
}

export interface StreamOptions {
  /** The error's text for an answer that can't be read piece by piece. */
  noReaderText?: string;
}

type Reader = ReadableStreamDefaultReader<Uint8Array>;

/** The first piece may take longer: whoever asks looks after that. */
function readPiece(reader: Reader, isFirst: boolean) {
  const piece = reader.read().catch(throwLostConnection);
  if (isFirst) return piece;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stalled = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new StalledStream()), stallMs);
  });
  return Promise.race([piece, stalled]).finally(() => clearTimeout(timer));
}

/**
 * The lines of an answer as they arrive, trimmed; they may end with LF or CRLF. Pieces are cut anywhere, also inside a
 * character. Whoever stops reading ends the answer.
 */
async function* readLines(
  response: Response,
  { noReaderText = '响应缺少流读取器' }: StreamOptions,
): AsyncGenerator<string, void> {
  if (!response.body) throw new Error(noReaderText);
  const reader: Reader = response.body.getReader();
  const decoder = new TextDecoder();
  let rest = '';
  let isFirst = true;
  try {
    for (;;) {
      const { done, value } = await readPiece(reader, isFirst);
      isFirst = false;
      const lines = (rest + decoder.decode(value, { stream: !done })).split('\n');
      rest = done ? '' : (lines.pop() ?? '');
      for (const line of lines) yield line.trim();
      if (done) return;
    }
  } finally {
    reader.cancel().catch(() => {});
  }
}

const parseEvent = (text: string): GatewayReply => (text.startsWith('{') ? parseJson(text) : undefined);

/** An upstream that fails while it answers says so in an event. */
function refuseErrorEvent(event: GatewayReply): void {
  const error = event.error ?? event.response?.error ?? (event.type === 'error' ? event : undefined);
  if (!error) return;
  const text = error.message || (typeof error === 'string' && error) || '未知错误';
  throw new UpstreamFailure(`API 错误: ${maskSecrets(String(text))}`);
}

/**
 * The events of a streamed answer, parsed; what isn't JSON is passed over. An event is complete with the line that
 * makes its data complete, since some gateways write no blank line between events, or none after the last.
 */
async function* readEvents(response: Response, options: StreamOptions): AsyncGenerator<GatewayReply, void> {
  let unfinished = '';
  for await (const line of readLines(response, options)) {
    if (!line) unfinished = '';
    if (!line.startsWith('data:')) continue;
    const data = line.slice('data:'.length).trim();
    if (data === '[DONE]') return;
    const event = parseEvent(unfinished + data) ?? parseEvent(data);
    unfinished = event ? '' : `${unfinished}${data}\n`;
    if (!event) continue;
    refuseErrorEvent(event);
    yield event;
  }
}

/**
 * The whole text of a streamed answer. `readDelta` gives the text that an event adds; `onUpdate` hears the text so far,
 * and the piece that came last.
 */
export async function readSseText(
  response: Response,
  readDelta: (event: GatewayReply) => string,
  onUpdate?: (text: string, piece: string) => void,
  options: StreamOptions = {},
): Promise<string> {
  let text = '';
  for await (const event of readEvents(response, options)) {
    const piece = readDelta(event);
    if (!piece) continue;
    text += piece;
    onUpdate?.(text, piece);
  }
  return text;
}
