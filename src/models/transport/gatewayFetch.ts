import { makeTransportError } from './errors';
import { extraHeadersFor } from './extraHeaders';
import { failureText } from './sendRequest';

/** A lost connection as a `TransportError`; whoever aborts a request gets the abort itself. */
export function throwLostConnection(error: unknown): never {
  const isAbort = error instanceof DOMException && /^(Abort|Timeout)Error$/.test(error.name);
  throw isAbort ? error : makeTransportError(undefined, failureText(error));
}

/** A request that the page makes itself, because it reads the answer while it is written. */
export function gatewayFetch(
  url: string,
  init: RequestInit & { headers?: Record<string, string> } = {},
): Promise<Response> {
  const headers = { ...init.headers, ...extraHeadersFor(url) };
  return fetch(url, { ...init, headers }).catch(throwLostConnection);
}
