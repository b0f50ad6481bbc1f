import { maskSecrets } from '@/common/redact';
import { productBase } from '../contract/endpoints';
import { firstText, parseJson } from '../tasks/readFields';
import { TaskFailedError } from '../tasks/taskFailedError';
import { markIfUnknown } from '../transport/deliveryOutcome';
import { ApiRequestError } from '../transport/errors';
import type { GatewayReply } from '../transport/gateway';
import { gatewayFetch, throwLostConnection } from '../transport/gatewayFetch';
import type { PaidOrder } from '../transport/paidOrder';
import { captureRequestId } from '../transport/requestIds';
import { readSseText, StalledStream, type StreamOptions, UpstreamFailure } from './eventStream';
import type { TextProtocol } from './protocols/protocol';

/** What a caller says of failures. */
export interface CallTexts {
  /** Of a refusal: its status, the status in words, and what the gateway answered. */
  refused(status: number, statusText: string, body: string): string;
  /** Of a whole answer without text. Without this, such an answer is none the less an answer. */
  empty?: string;
}

/** "Gemini API 请求失败: 503 - no channel" */
export const refusedBy =
  (name: string): CallTexts['refused'] =>
  (status, _, body) =>
    `${name} 请求失败: ${status} - ${body}`;

export interface TextCall {
  protocol: TextProtocol;
  model: string;
  apiKey: string;
  /** Base address; the product's gateway when blank. */
  apiEndpoint?: string;
  body: object;
  stream: boolean;
  texts: CallTexts;
  signal?: AbortSignal;
  order: PaidOrder;
  /** The result node for which the gateway's request id is remembered. */
  resultId?: string;
  /** Hears the text so far, and the piece that came last. */
  onUpdate?: (text: string, piece: string) => void;
  reading?: StreamOptions;
}

/** The model answered, but not in words. */
export class EmptyAnswerError extends TaskFailedError {
  override name = 'EmptyAnswerError';
  readonly finishReason?: string;
  /** Why the model wouldn't answer, in its own words. */
  readonly refusal?: string;

  constructor(message: string, reply: GatewayReply) {
    super(message);
    this.finishReason = firstText(reply, [
      'choices.0.finish_reason',
      'candidates.0.finishReason',
      'stop_reason',
      'incomplete_details.reason',
    ]);
    this.refusal = firstText(reply, [
      'choices.0.message.refusal',
      // A question that was blocked before any model saw it.
      'promptFeedback.blockReasonMessage',
      'promptFeedback.blockReason',
    ]);
  }
}

/** A gateway that can't stream says why in plain JSON, with the status of a success. */
async function refuseWholeAnswer(response: Response): Promise<void> {
  if (!response.headers.get('content-type')?.includes('application/json')) return;
  const text = await response.text();
  const said = firstText(parseJson(text), ['error.message', 'error', 'message']);
  throw new UpstreamFailure(`API 返回非流式响应：${maskSecrets(said ?? text.slice(0, 500))}`);
}

/** A model may think for minutes, or answer only as a whole. One that never answers would hold its node for ever. */
const firstWordMs = 15 * 60_000;

/** Asks a text model, and answers its whole text. A failure tells whether the answer may be charged all the same. */
export async function callTextModel(call: TextCall): Promise<string> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new StalledStream()), firstWordMs);
  const signal = AbortSignal.any([silence.signal, ...(call.signal ? [call.signal] : [])]);
  function onUpdate(...heard: [text: string, piece: string]) {
    clearTimeout(timer);
    call.onUpdate?.(...heard);
  }
  try {
    return await send({ ...call, signal, onUpdate });
  } catch (error) {
    throw call.signal?.aborted ? error : markIfUnknown(error);
  } finally {
    clearTimeout(timer);
  }
}

async function send(call: TextCall): Promise<string> {
  const { protocol, apiKey, stream, texts } = call;
  await call.order.leaves();
  const response = await gatewayFetch(protocol.address(productBase(call.apiEndpoint), call), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...protocol.headers(apiKey) },
    body: JSON.stringify(call.body),
    signal: call.signal,
  });
  captureRequestId(call.resultId, Object.fromEntries(response.headers));
  const { ok, status, statusText } = response;
  if (!ok) {
    const body = maskSecrets(await response.text().catch(() => ''));
    const message = texts.refused(status, statusText, body);
    const reply = parseJson(body);
    const code = firstText(reply, ['error.code', 'code']);
    throw new ApiRequestError(message, status, code, reply, body, false);
  }
  if (stream) {
    await refuseWholeAnswer(response);
    const text = await readSseText(response, protocol.readDelta, call.onUpdate, call.reading);
    // A web page at the wrong address also ends well.
    if (!text) throw new Error('未收到任何回复内容，请检查端点和模型是否匹配');
    return text;
  }
  const reply = JSON.parse(await response.text().catch(throwLostConnection));
  const text = protocol.readText(reply);
  if (!text && texts.empty) throw new EmptyAnswerError(texts.empty, reply);
  return text;
}
