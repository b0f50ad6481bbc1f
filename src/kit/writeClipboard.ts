/**
 * Puts something on the clipboard. The browser itself tells of a copy only where the user has copied a selection, and
 * whoever keeps a clipboard of his own must know what was copied last.
 */
export async function writeClipboard(content: string | ClipboardItem): Promise<void> {
  if (typeof content === 'string') await navigator.clipboard.writeText(content);
  else await navigator.clipboard.write([content]);
  window.dispatchEvent(new Event('copy'));
}

/** The windows, and the pages within them, share the system's clipboard, so only the latest of their copies counts. */
const copiesElsewhere = new BroadcastChannel('tavrel-copies');

/** Where a page leaves what was copied within it until it opens again. While it is closed, nobody tells it of later copies. */
export const KEPT_COPY_KEY = 'lumaro.copied';

/**
 * For what is copied within a page: whatever was copied before is older now. Other programs, which can't take it, get its
 * words, if it has any.
 */
export function outdateClipboards(words = ''): void {
  copiesElsewhere.postMessage(null);
  globalThis.sessionStorage?.removeItem(KEPT_COPY_KEY);
  void globalThis.navigator?.clipboard?.writeText(words).catch(() => {});
}

/** Hears of what is copied within another page. Answers how to stop that. */
export function onCopiedElsewhere(listener: () => void): () => void {
  copiesElsewhere.addEventListener('message', listener);
  return () => copiesElsewhere.removeEventListener('message', listener);
}
