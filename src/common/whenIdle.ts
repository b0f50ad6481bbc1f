/**
 * Runs once the page has nothing better to do, at the latest after `timeout` ms. Safari never tells when that is: there
 * it runs in the midst of that time. Answers how to call it off.
 */
export function whenIdle(run: () => void, timeout: number): () => void {
  if (typeof requestIdleCallback === 'undefined') {
    const timer = setTimeout(run, timeout / 2);
    return () => clearTimeout(timer);
  }
  const callback = requestIdleCallback(run, { timeout });
  return () => cancelIdleCallback(callback);
}
