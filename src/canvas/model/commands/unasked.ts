let isStartedUnasked = false;

/**
 * Starts what the user hasn't asked for himself: nothing selects itself then, since his next run uses his selection, and
 * the canvas doesn't move under his hand.
 */
export function startUnasked<Result>(start: () => Result): Result {
  isStartedUnasked = true;
  try {
    return start();
  } finally {
    isStartedUnasked = false;
  }
}

/** For work that adds to the canvas only later: call it where that begins, and the answer where it adds. */
export const asStarted = (): typeof startUnasked => (isStartedUnasked ? startUnasked : add => add());

export const isUnasked = () => isStartedUnasked;
