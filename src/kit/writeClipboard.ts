/**
 * Puts something on the clipboard. The browser itself tells of a copy only where the user has copied a selection, and
 * whoever keeps a clipboard of his own must know what was copied last.
 */
export async function writeClipboard(content: string | ClipboardItem): Promise<void> {
  if (typeof content === 'string') await navigator.clipboard.writeText(content);
  else await navigator.clipboard.write([content]);
  window.dispatchEvent(new Event('copy'));
}
