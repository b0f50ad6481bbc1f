import { errorMessage } from '@/common/errors';
import type { ProxyResponse } from '@/common/results';
import { platformHost } from '@/platform/platformHost';
import { isTransportError, makeTransportError, type RequestStage } from './errors';
import type { ReplyHeaders } from './requestIds';

export interface GatewayRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
  /** The longest wait for an answer. Left out, the route's own default holds. */
  timeoutMs?: number;
  stage?: RequestStage;
}

export interface TransportResponse {
  status: number;
  /** Empty when the host sent the request. */
  statusText: string;
  text: string;
  headers: ReplyHeaders;
}

export const isSuccess = ({ status }: { status: number }) => status >= 200 && status < 300;

/** The stage of a request whose caller names none. */
export function guessStage(url: string, method: string): RequestStage | undefined {
  const path = (URL.canParse(url) ? new URL(url).pathname : url).toLowerCase();
  if (path.includes('/upload') || path.includes('/assets')) return 'upload';
  if (path.includes('/tasks/') || method.toUpperCase() === 'GET') return 'poll';
  return /\/generat|-to-image|-to-video/.test(path) ? 'submit' : undefined;
}

/** The whole failure text: Node's client hides the reason in the cause. */
export function failureText(error: unknown): string {
  const cause = error instanceof Error && error.cause ? errorMessage(error.cause) : '';
  const name = error instanceof DOMException && error.name === 'TimeoutError' ? error.name : '';
  return [name, errorMessage(error), cause].filter(Boolean).join(': ');
}

/** Sends with the page's own client, which also takes multipart forms. */
export async function sendFromPage(
  request: Omit<GatewayRequest, 'body'> & { body?: string | FormData; signal?: AbortSignal },
  fetchImpl: typeof fetch = fetch,
): Promise<TransportResponse> {
  const { url, method, headers, body = '', timeoutMs = 0, stage, signal } = request;
  const endings = [signal ?? [], timeoutMs > 0 ? AbortSignal.timeout(timeoutMs) : []].flat();
  try {
    const response = await fetchImpl(url, {
      method,
      headers,
      ...(method === 'POST' && { body }),
      ...(endings.length > 0 && { signal: AbortSignal.any(endings) }),
    });
    const { ok, status, statusText } = response;
    // The gateway had the request. A refusal from the place that it named says nothing about the task.
    if (!ok && response.redirected && method === 'POST') throw new Error(`HTTP ${status} after a redirect`);
    const text = await response.text().catch(error => {
      if (ok) throw error;
      return ''; // The status of a refusal says enough.
    });
    return { status, statusText, text, headers: Object.fromEntries(response.headers) };
  } catch (error) {
    throw makeTransportError(stage, failureText(error), undefined, url);
  }
}

/**
 * Sends one request through the host where it offers that, else from the page. A reply of any status is an answer;
 * only a missing reply throws (`TransportError`).
 */
export async function sendGatewayRequest(request: GatewayRequest): Promise<TransportResponse> {
  const { url, method, headers, body = '', timeoutMs } = request;
  const stage = request.stage ?? guessStage(url, method);
  const { apiProxyPost, apiProxyGet } = platformHost.http;
  let answer: ProxyResponse;
  try {
    if (method === 'POST' && apiProxyPost) answer = await apiProxyPost(url, headers, body, timeoutMs);
    else if (method === 'GET' && apiProxyGet) answer = await apiProxyGet(url, headers, timeoutMs);
    else return await sendFromPage({ ...request, stage });
  } catch (error) {
    throw isTransportError(error) ? error : makeTransportError(stage, failureText(error), undefined, url);
  }
  const { statusCode = 200, data, headers: replyHeaders = {} } = answer;
  if (data === undefined || data === null) throw makeTransportError(stage, answer.error, answer.code, url);
  return { status: statusCode, statusText: '', text: data, headers: replyHeaders };
}
