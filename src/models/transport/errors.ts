/** What a request is for: bringing reference media up, starting a task, or asking for a task's state. */
export type RequestStage = 'upload' | 'submit' | 'poll';

/** No HTTP reply was obtained. */
export class TransportError extends Error {
  override name = 'TransportError';
  /** The mark by which readers know this kind, also across copies of this module. */
  readonly __isApiTransportError = true;

  constructor(
    message: string,
    /** "PLATFORM_UNSUPPORTED", a low-level network code, or "FETCH_FAILED". */
    readonly code: string,
    readonly stage?: RequestStage,
  ) {
    super(message);
  }
}

/** The reply's status was outside 200 to 299. */
export class ApiRequestError extends Error {
  override name = 'ApiRequestError';

  constructor(
    message: string,
    readonly status: number,
    /** The code of the body's error object. */
    readonly code?: string,
    /** The parsed body. */
    readonly data?: unknown,
    /** The raw body. */
    readonly body?: string,
  ) {
    super(message);
  }
}
