/** One way to stop all of these. */
export const together =
  (...stops: (() => void)[]): (() => void) =>
  () => {
    for (const stop of stops) stop();
  };
