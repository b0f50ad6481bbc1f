import { statSync } from 'node:fs';
import { join } from 'node:path';

/** A release for Windows or macOS brings its own Node. An installed launcher never changes, and its Node grows old. */
export function nodeOf(resources: string): string {
  const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile();
  return ['node.exe', 'node'].map(name => join(resources, name)).find(isFile) ?? process.execPath;
}

/**
 * On Windows a studio that was started from an icon would keep a black window open, end with it, and stand still while
 * text is selected there.
 */
export const leavesConsole = (words: readonly string[], platform = process.platform): boolean =>
  platform === 'win32' && !words.includes('--no-window') && !words.includes('--verbose');

/** Windows knows no signals: it would kill the host at once, which hears of Ctrl+C by itself. */
export const isSentToHost = (platform = process.platform): boolean => platform !== 'win32';
