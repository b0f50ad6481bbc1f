/** Calls when the user comes back to the page. Answers how to stop. */
export function onPageVisible(listener: () => void): () => void {
  const notify = () => document.visibilityState === 'visible' && listener();
  document.addEventListener('visibilitychange', notify);
  return () => document.removeEventListener('visibilitychange', notify);
}
