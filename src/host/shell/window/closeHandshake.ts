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
  /** When the page was asked, until it says that it has heard. It may hang later: each question counts anew. */
  let unheardSince: number | undefined;
  const forget = () => {
    unheardSince = undefined;
  };
  return {
    /** The user wants to close the window. */
    requestCloseConfirm() {
      unheardSince ??= now();
      if (now() - unheardSince >= patienceMs) return close();
      ask();
    },
    ack: forget,
    cancel: forget,
    confirm: close,
  };
}

export type CloseHandshake = ReturnType<typeof createCloseHandshake>;
