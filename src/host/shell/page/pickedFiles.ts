import type { HostConnection } from './connection';

declare global {
  /** Where the host finds the files whose paths the page wants to know. */
  var tavrelPickedFiles: Map<number, File> | undefined;
}

let lastKey = 0;

/** Pages can't see where a file lies; the host asks the browser, which needs the page's own object for that. */
export async function pathOfFile(host: HostConnection, file: File): Promise<string> {
  globalThis.tavrelPickedFiles ??= new Map();
  const files = globalThis.tavrelPickedFiles;
  const key = ++lastKey;
  files.set(key, file);
  try {
    return (await host.call('get-path-for-file', [key])) as string;
  } finally {
    files.delete(key);
  }
}
