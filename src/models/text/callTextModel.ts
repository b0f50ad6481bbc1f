import { maskSecrets } from '@/common/redact';
import { productBase } from '../contract/endpoints';
import { firstText, parseJson } from '../tasks/readFields';
import { TaskFailedError } from '../tasks/taskFailedError';
import { classifyDeliveryOutcome, markIfUnknown } from '../transport/deliveryOutcome';
import { ApiRequestError } from '../transport/errors';
import type { GatewayReply } from '../transport/gateway';
import { gatewayFetch, throwLostConnection } from '../transport/gatewayFetch';
import type { PaidOrder } from '../transport/paidOrder';
import { captureRequestId } from '../transport/requestIds';
import { type AnswerEnding, endingOf, isCut, isFiltered } from './ending';
import { readSseText, StalledStream, type StreamOptions, UpstreamFailure } from './eventStream';
import type { TextProtocol } from './protocols/protocol';

/** The caller's texts about failures. */
export interface CallTexts {
  /** Describes a refusal by its status, the status in words, and the gateway's answer. */
  refused(status: number, statusText: string, body: string): string;
  /** The message for a complete answer without text. Left out, such an answer is no failure. */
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
  /** Hears that the limit, or a filter, came before the answer's end. Without it, half an answer is none. */
  onCut?: () => void;
  /** Hears the text so far, and the piece that came last. */
  onUpdate?: (text: string, piece: string) => void;
  reading?: StreamOptions;
}

/** The model answered, but not in words. */
export class EmptyAnswerError extends TaskFailedError {
  override name = 'EmptyAnswerError';
  readonly isFiltered: boolean;

  constructor(message: string, ending: AnswerEnding) {
    const isBlocked = isFiltered(ending);
    super(isBlocked ? `内容审核未通过：${ending.refusal ?? ending.finishReason}` : message);
    this.isFiltered = isBlocked;
  }
}

const cutText = '模型的回答太长，没有写完。请缩短内容，或换一个模型后重试';

/** A gateway that can't stream says why in plain JSON, with the status of a success. */
async function refuseWholeAnswer(response: Response): Promise<void> {
  if (!response.headers.get('content-type')?.includes('application/json')) return;
  const text = await response.text();
  const said = firstText(parseJson(text), ['error.message', 'error', 'message']);
  throw new UpstreamFailure(`API 返回非流式响应：${maskSecrets(said ?? text.slice(0, 500))}`);
}

/** A model may think for minutes, or answer only as a whole. One that never answers would hold its node for ever. */
const firstWordMs = 15 * 60_000;

/**
 * Asks a text model, and answers its whole text. A failure tells whether the answer may be charged all the same. A lost
 * answer costs next to nothing: the question is asked once more, unless some of it was heard.
 */
export async function callTextModel(call: TextCall): Promise<string> {
  const silence = new AbortController();
  const timer = setTimeout(() => silence.abort(new StalledStream()), firstWordMs);
  const signal = AbortSignal.any([silence.signal, ...(call.signal ? [call.signal] : [])]);
  let isHeard = false;
  function onUpdate(...heard: [text: string, piece: string]) {
    isHeard = true;
    clearTimeout(timer);
    call.onUpdate?.(...heard);
  }
  const ask = () => send({ ...call, signal, onUpdate });
  try {
    await call.order.leaves();
    return await ask().catch(error => {
      if (isHeard || signal.aborted || classifyDeliveryOutcome(error) !== 'unknown') throw error;
      return ask();
    });
  } catch (error) {
    throw call.signal?.aborted ? error : markIfUnknown(error);
  } finally {
    clearTimeout(timer);
  }
}

/** Fields that newer models take under another name or not at all. What one has refused isn't sent to it again. */
const renamedFields: Record<string, string | undefined> = {
  max_tokens: 'max_completion_tokens',
  temperature: undefined,
};
const refusedFields = new Map<string, Set<string>>();

function bodyFor({ model, body }: TextCall): Record<string, unknown> {
  const fields = Object.entries(body).flatMap(([field, value]) => {
    if (!refusedFields.get(model)?.has(field)) return [[field, value]];
    const other = renamedFields[field];
    return other ? [[other, value]] : [];
  });
  return Object.fromEntries(fields);
}

/** Whether a refusal names a field that the model can do without: then it is worth another question. */
function learnRefusedField({ model }: TextCall, sent: object, status: number, said: string): boolean {
  const field = Object.keys(renamedFields).find(name => name in sent && said.includes(name));
  if (status !== 400 || !field || !/unsupported|only/i.test(said)) return false;
  refusedFields.set(model, new Set(refusedFields.get(model)).add(field));
  return true;
}

async function send(call: TextCall): Promise<string> {
  const { protocol, apiKey, stream, texts } = call;
  const sent = bodyFor(call);
  const response = await gatewayFetch(protocol.address(productBase(call.apiEndpoint), call), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...protocol.headers(apiKey) },
    body: JSON.stringify(sent),
    signal: call.signal,
  });
  captureRequestId(call.resultId, Object.fromEntries(response.headers));
  const { ok, status, statusText } = response;
  if (!ok) {
    const body = maskSecrets(await response.text().catch(() => ''));
    if (learnRefusedField(call, sent, status, body)) return send(call);
    const message = texts.refused(status, statusText, body);
    const reply = parseJson(body);
    const code = firstText(reply, ['error.code', 'code']);
    throw new ApiRequestError(message, status, code, reply, body, false);
  }
  if (stream) {
    await refuseWholeAnswer(response);
    const ending: AnswerEnding = {};
    function readDelta(event: GatewayReply) {
      Object.assign(ending, endingOf(event));
      return protocol.readDelta(event);
    }
    const text = await readSseText(response, readDelta, call.onUpdate, call.reading);
    const missing = '未收到任何回复内容，请检查端点和模型是否匹配';
    // A web page at the wrong address also ends well.
    if (!text && Object.keys(ending).length === 0) throw new Error(missing);
    return checkEnd(call, text, ending, missing);
  }
  const reply = JSON.parse(await response.text().catch(throwLostConnection));
  return checkEnd(call, protocol.readText(reply), endingOf(reply), texts.empty);
}

/** The text, if it is one to work with. `missing` is said of an answer without any. */
function checkEnd({ onCut }: TextCall, text: string, ending: AnswerEnding, missing?: string): string {
  const isWhole = !isCut(ending) && !isFiltered(ending);
  if (isWhole && (text || missing === undefined)) return text;
  if (!isWhole && text && onCut) {
    onCut();
    return text;
  }
  throw isCut(ending) ? new TaskFailedError(cutText) : new EmptyAnswerError(missing ?? '', ending);
}
