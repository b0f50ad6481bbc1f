/** Calls `step` on each display frame, and answers how to stop. */
export function everyFrame(step: () => void): () => void {
  let request = requestAnimationFrame(function run() {
    // Asked for first: the step may stop the loop, or throw.
    request = requestAnimationFrame(run);
    step();
  });
  return () => cancelAnimationFrame(request);
}
