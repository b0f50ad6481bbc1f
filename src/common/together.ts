/** One way to stop all of these, as far as there are any. */
export const together =
  (...stops: ((() => void) | undefined)[]): (() => void) =>
  () => {
    for (const stop of stops) stop?.();
  };
