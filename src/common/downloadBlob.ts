import { wait } from './async';

/** Chromium drops what a page downloads beyond ten files in a second, without a word. */
const betweenDownloadsMs = 150;
let nextTurn = 0;

/** Hands an address to the browser's own download when its turn has come. */
export async function downloadAddress(href: string, download: string): Promise<void> {
  const now = performance.now();
  const turn = Math.max(now, nextTurn);
  nextTurn = turn + betweenDownloadsMs;
  if (turn > now) await wait(turn - now);
  Object.assign(document.createElement('a'), { href, download, rel: 'noopener' }).click();
}

/** Hands bytes to the browser's own download. */
export async function downloadBlob(blob: Blob, fileName: string): Promise<void> {
  const address = URL.createObjectURL(blob);
  await downloadAddress(address, fileName);
  // A browser that asks where to save reads the address only after the answer.
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}
