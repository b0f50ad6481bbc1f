import { attempt } from '@/common/attempt';
import { createLog } from '@/common/log';
import { lowLevelErrorCode } from '@/common/networkFaults';
import { maskSecrets, redactUrl } from '@/common/redact';
import { isUsableText } from '@/common/texts';
import { firstText, valueAt } from '../tasks/readFields';
import { type Failure, judgeFailure, payerOf } from './failure';
import { stepOf, transportMessage } from './failureCodes';

/** The purpose of a request: to upload reference media, to start a task, or to ask for a task's state. */
export type RequestStage = 'upload' | 'submit' | 'poll';

export const invalidKeyMessage = 'API Key 无效或已过期';
export const missingKeyText = '还没有可用的 API Key，请先登录，或在设置中填写';

const taskLog = createLog('GenTask');
const requestLog = createLog('ApiRequest');

/** No HTTP reply was obtained. */
export class TransportError extends Error {
  override name = 'TransportError';
  /** Readers know this kind by the mark. */
  readonly __isApiTransportError = true;
  readonly failure: Failure;

  constructor(
    message: string,
    /** "PLATFORM_UNSUPPORTED", a low-level network code, or "FETCH_FAILED". */
    readonly code: string,
    readonly stage?: RequestStage,
    url = '',
  ) {
    super(message);
    this.failure = { ...judgeFailure({ code, payer: payerOf(url) }), ...(stage && { step: stepOf(stage) }) };
  }
}

/** The reply's status was outside 200 to 299. */
export class ApiRequestError extends Error {
  override name = 'ApiRequestError';
  readonly failure: Failure;

  constructor(
    message: string,
    readonly status: number,
    /** The code of the body's error object. */
    readonly code: string | undefined,
    /** The parsed body. */
    readonly data: unknown,
    readonly body: string | undefined,
    /** The request carried headers of the installation's hook. */
    readonly usedHeaderHook: boolean,
    { said = message, url = '' }: { said?: string; url?: string } = {},
  ) {
    super(message);
    this.failure = judgeFailure({ status, code, said, payer: payerOf(url) });
  }
}

export function isTransportError(error: unknown): error is TransportError {
  return typeof error === 'object' && error !== null && '__isApiTransportError' in error;
}

/** The HTTP status that an error carries, whoever made it. */
export function statusOf(error: unknown): number | undefined {
  const status = typeof error === 'object' && error !== null && 'status' in error ? error.status : undefined;
  return typeof status === 'number' ? status : undefined;
}

export function makeTransportError(
  stage: RequestStage | undefined,
  raw: unknown,
  code?: string,
  url?: string,
): TransportError {
  const text = typeof raw === 'string' ? raw.replace(/https?:\/\/\S+/gi, '<url>') : '';
  const cause = maskSecrets(text).trim().slice(0, 200);
  const knownCode = code === 'PLATFORM_UNSUPPORTED' ? code : (lowLevelErrorCode(cause) ?? 'FETCH_FAILED');
  const hasOwnCause = cause !== '' && cause !== knownCode;
  taskLog.warn(
    `transport-fail stage=${stage ?? 'unknown'} code=${knownCode}${hasOwnCause ? ` raw=${cause}` : ''}`,
  );
  const message = transportMessage(stage, knownCode) + (hasOwnCause ? ` — ${cause}` : '');
  return new TransportError(message, knownCode, stage, url);
}

/** A refusal's JSON. An upstream may repeat the key that it refused; no key may reach an error text. */
export const parseMasked = (text: string): unknown =>
  attempt(() => JSON.parse(text, (_, value) => (typeof value === 'string' ? maskSecrets(value) : value)));

function preview(text: string): string {
  return text.length <= 1000 ? text : `${text.slice(0, 1000)}…(+${text.length - 1000})`;
}

/** The error for a reply outside 200 to 299: the upstream's own words where it has some. */
export function buildHttpError(
  method: string,
  url: string,
  status: number,
  statusText: string,
  bodyText: string,
  usedHeaderHook = false,
): ApiRequestError {
  const data = parseMasked(bodyText);
  const body = maskSecrets(bodyText);
  const inner = valueAt(data, 'error');
  const error = typeof inner === 'object' && inner !== null ? inner : data;
  const code = firstText(error, ['code']);
  const said = ['message', 'error_msg', 'error_message', 'detail.failure_reason', 'error_code']
    .map(path => valueAt(error, path))
    .find(isUsableText)
    ?.trim();
  const message =
    said ?? (status === 401 ? invalidKeyMessage : `HTTP ${status}: ${statusText}${body ? `\n${body}` : ''}`);
  requestLog.warn(`${method} failed`, {
    endpoint: redactUrl(url),
    status,
    statusText,
    code,
    message,
    bodyPreview: preview(body),
  });
  return new ApiRequestError(message, status, code, data, body || undefined, usedHeaderHook, {
    said: said ?? '',
    url,
  });
}
