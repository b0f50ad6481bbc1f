import { readAccountId } from '@/platform/identity';

/** The reply header in which gateways name their request. */
const requestIdHeader = 'x-request-id';

export type ReplyHeaders = Record<string, string | string[] | undefined>;

/** The gateway's request behind a result, and the account that it belongs to. */
export interface CapturedRequest {
  requestId: string;
  systemId: string;
}

const captured = new Map<string, CapturedRequest>();

function headerValue(headers: ReplyHeaders, name: string): string | undefined {
  const key = Object.keys(headers).find(given => given.toLowerCase() === name);
  const value = key === undefined ? undefined : headers[key];
  return Array.isArray(value) ? value[0] : value;
}

/** Remembers a reply's request id for the result that the request serves. */
export function captureRequestId(resultId: string | undefined, headers: ReplyHeaders): void {
  if (!resultId) return;
  const requestId = headerValue(headers, requestIdHeader);
  if (requestId) captured.set(resultId, { requestId, systemId: readAccountId() });
}

/** The remembered request id, still there for the next reader. */
export function peekRequestId(resultId: string): CapturedRequest | undefined {
  return captured.get(resultId);
}

/** The remembered request id; forgets it. */
export function takeRequestId(resultId: string): CapturedRequest | undefined {
  const request = captured.get(resultId);
  captured.delete(resultId);
  return request;
}
