import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import { submitPaid } from './deliveryOutcome';
import { buildHttpError, type RequestStage } from './errors';
import { extraHeadersFor, hookFlag } from './extraHeaders';
import type { PaidOrder } from './paidOrder';
import { captureRequestId } from './requestIds';
import { type RetryOptions, withHttpRetry } from './retry';
import { isSuccess, sendFromPage, sendGatewayRequest, type TransportResponse } from './sendRequest';

const log = createLog('ApiRequest');

/** Image models answer their request only when the picture is done, so a submission gets minutes. */
const postTimeoutMs = 15 * 60_000;
const retryingTimeoutMs = 60_000;

/** A gateway's JSON reply. Its shape differs from model to model: read it with the readers of `tasks`. */
// biome-ignore lint/suspicious/noExplicitAny: every family answers in another shape
export type GatewayReply = any;

/** The page's own record of headers, names compared without regard to case; later values win. */
function mergeHeaders(...records: (Record<string, string> | undefined)[]): Record<string, string> {
  const merged = new Map<string, [string, string]>();
  for (const record of records) {
    for (const [name, value] of Object.entries(record ?? {})) merged.set(name.toLowerCase(), [name, value]);
  }
  return Object.fromEntries(merged.values());
}

export function jsonHeaders(key: string): Record<string, string> {
  return {
    Authorization: `Bearer ${key}`,
    Accept: 'application/json',
    'Content-Type': 'application/json',
  };
}

/** The parsed reply of a success; an empty body is an empty object. */
function readReply(
  method: string,
  url: string,
  { status, statusText, text }: TransportResponse,
  usedHook: boolean,
): GatewayReply {
  if (!isSuccess({ status })) throw buildHttpError(method, url, status, statusText, text, usedHook);
  return text ? JSON.parse(text) : {};
}

export interface PostOptions {
  extraHeaders?: Record<string, string>;
  /** The result node for which the gateway's request id is remembered. */
  resultId?: string;
  stage?: RequestStage;
  timeoutMs?: number;
}

/** Posts JSON, or a multipart form as it is. `onStatus` hears of every reply, refusals included. */
async function post(
  url: string,
  key: string,
  body: object,
  { extraHeaders, resultId, ...options }: PostOptions,
  onStatus?: (response: TransportResponse) => void,
): Promise<GatewayReply> {
  const hookHeaders = extraHeadersFor(url);
  const headers = mergeHeaders(jsonHeaders(key), extraHeaders, hookHeaders);
  let response: TransportResponse;
  if (body instanceof FormData) {
    // The client writes the form's own type, with its boundary.
    const { 'Content-Type': _, ...formHeaders } = headers;
    response = await sendFromPage({ url, method: 'POST', headers: formHeaders, body, stage: options.stage });
  } else {
    response = await sendGatewayRequest({
      url,
      method: 'POST',
      headers,
      body: JSON.stringify(body),
      ...options,
    });
  }
  onStatus?.(response);
  const reply = readReply('POST', url, response, hookFlag(hookHeaders));
  captureRequestId(resultId, response.headers);
  return reply;
}

/**
 * Posts to a model gateway and answers its JSON. What starts a paid task goes through `postPaid`.
 * Throws `ApiRequestError` for a refusal and `TransportError` when no reply came.
 */
export function gatewayPost(
  url: string,
  key: string,
  body: object,
  options: PostOptions = {},
): Promise<GatewayReply> {
  return post(url, key, body, { timeoutMs: postTimeoutMs, ...options });
}

/** The means to pay for a submission: the key, and the order in the book. */
export interface Payment {
  apiKey: string;
  order: PaidOrder;
  /** The result node under which the gateway's request id is remembered. */
  debugResultId?: string;
}

/** Starts what the user pays for, and never twice for one wish; see `submitPaid`. */
export function postPaid(
  url: string,
  { apiKey, order, debugResultId: resultId }: Payment,
  body: object,
  extraHeaders?: Record<string, string>,
): Promise<GatewayReply> {
  return submitPaid(order, () => gatewayPost(url, apiKey, body, { extraHeaders, resultId, stage: 'submit' }));
}

/** `gatewayPost` with a logged exchange and the route's own time-out. */
export function apiRequest(
  url: string,
  key: string,
  body: object,
  options: Omit<PostOptions, 'extraHeaders'> = {},
): Promise<GatewayReply> {
  const endpoint = redactUrl(url);
  log.info('request', { endpoint, keyLength: key ? key.length : '(empty)' });
  return post(url, key, body, options, response =>
    log[isSuccess(response) ? 'info' : 'warn'](`POST ${endpoint} -> ${response.status}`),
  );
}

/** Asks until an answer comes or the retries are used up. Not for submissions that cost money. */
export function fetchJsonWithRetry(
  url: string,
  init: { method?: string; headers?: Record<string, string>; body?: unknown } = {},
  { timeoutMs = retryingTimeoutMs, ...options }: RetryOptions & { timeoutMs?: number } = {},
): Promise<GatewayReply> {
  const method = init.method?.toUpperCase() === 'POST' ? 'POST' : 'GET';
  return withHttpRetry(async () => {
    const hookHeaders = extraHeadersFor(url);
    const response = await sendGatewayRequest({
      url,
      method,
      headers: mergeHeaders(init.headers, hookHeaders),
      ...(typeof init.body === 'string' && { body: init.body }),
      stage: options.stage,
      timeoutMs,
    });
    return readReply(method, url, response, hookFlag(hookHeaders));
  }, options);
}
