type State = 'open' | 'asked' | 'acknowledged';

export interface CloseHandshakeOptions {
  /** Asks the page to show its confirmation. */
  ask(): void;
  /** Closes the window for good. */
  close(): void;
  now?: () => number;
}

/**
 * A page that has not even acknowledged the question after this time hangs, or has no confirmation to show. A busy one
 * may take seconds, and would lose what it hasn't saved.
 */
const patienceMs = 5000;

/** Lets the page confirm before its window closes. */
export function createCloseHandshake({ ask, close, now = Date.now }: CloseHandshakeOptions) {
  let state: State = 'open';
  let askedAt = 0;
  return {
    /** The user wants to close the window. */
    requestCloseConfirm() {
      if (state === 'asked' && now() - askedAt >= patienceMs) return close();
      if (state !== 'asked') askedAt = now();
      state = state === 'acknowledged' ? state : 'asked';
      ask();
    },
    ack() {
      if (state === 'asked') state = 'acknowledged';
    },
    cancel() {
      state = 'open';
    },
    confirm: close,
  };
}

export type CloseHandshake = ReturnType<typeof createCloseHandshake>;
