import type { IncomingMessage } from 'node:http';

export interface RedirectingRequest {
  method?: 'GET' | 'DELETE';
  headers?: Record<string, string>;
  maxRedirects?: number;
  /** Which statuses are followed when they come with a `Location`. */
  isRedirect?: (status: number) => boolean;
  /** Fails with this text once the connection has been silent for so long. */
  idleTimeout?: { ms: number; message: string };
  signal?: AbortSignal;
}

export interface FinalResponse {
  /** Its body is still to be read, or to be discarded with `resume()`. */
  response: IncomingMessage;
  /** The address that answered. */
  address: string;
  /** The answer is one more redirect than `maxRedirects` allows. */
  tooManyRedirects: boolean;
}

/**
 * One request, redirects followed. Credentials (`Authorization`, `Cookie`) stay with the origin for which they were
 * given: they are left out from the first redirect to another scheme, host or port on.
 */
export declare function requestWithRedirects(
  address: string,
  options?: RedirectingRequest,
): Promise<FinalResponse>;
