import { listen } from '@/common/listen';

/** Calls when the user comes back to the page. Answers how to stop. */
export function onPageVisible(listener: () => void): () => void {
  return listen(document, 'visibilitychange', () => document.visibilityState === 'visible' && listener());
}
