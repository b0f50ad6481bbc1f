import { createWriteStream, type WriteStream } from 'node:fs';
import { mkdir, open, readFile, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Readable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';

const keptLines = 500;
const largestFile = 2 * 1024 * 1024;
const keptBytes = 1024 * 1024;
const longestLine = 8192;
const mostWaiting = 1000;
/** How many lines are read at a time. Then the host sees to everything else. */
const linesAtOnce = 256;

export type LogSource = 'host' | 'qel' | 'stdout' | 'stderr';

/** Secrets that the runtime's lines may hold: its page's token, and the key in its environment. */
const ownPatterns: readonly [RegExp, string][] = [
  [/([?&]token=)[^\s&)]+/g, '$1***'],
  [/\b((?:PARLO|GEMINI)_API_KEY=)\S+/g, '$1***'],
];

/** Keeps the newest part of a file, from the beginning of a line. */
async function trim(path: string): Promise<void> {
  const whole = await readFile(path);
  if (whole.length <= keptBytes) return;
  const rest = whole.subarray(-keptBytes);
  await writeFile(path, rest.subarray(rest.indexOf(10) + 1));
}

/** All that the runtime prints and the host decides about it: the last lines for the window, more of them in a file. */
export function createRuntimeLog(path: string) {
  const ring: string[] = [];
  const secrets = new Set<string>();
  let file: Promise<WriteStream> | undefined;
  let written = 0;
  let isBroken = false;

  function redact(text: string): string {
    let masked = text;
    for (const secret of secrets) masked = masked.replaceAll(secret, '***');
    for (const [pattern, replacement] of ownPatterns) masked = masked.replace(pattern, replacement);
    return maskSecrets(masked);
  }

  async function openFile(): Promise<WriteStream> {
    await mkdir(dirname(path), { recursive: true });
    // Only the user may read the log.
    await (await open(path, 'a', 0o600)).close();
    if ((await stat(path)).size > largestFile) await trim(path);
    written = (await stat(path)).size;
    const stream = createWriteStream(path, { flags: 'a' });
    stream.on('error', () => {
      isBroken = true;
      file = undefined;
    });
    return stream;
  }

  async function close(): Promise<void> {
    const closing = file;
    file = undefined;
    const stream = await closing?.catch(() => undefined);
    if (stream) await new Promise<void>(resolve => stream.end(() => resolve()));
  }

  async function write(line: string): Promise<void> {
    if (isBroken) return;
    if (written > largestFile) await close();
    try {
      file ??= openFile();
      const stream = await file;
      await new Promise(resolve => stream.write(`${line}\n`, resolve));
      written += Buffer.byteLength(line) + 1;
    } catch {
      isBroken = true;
      file = undefined;
    }
  }

  /** Lines are written one after the other, also while the file is opened or trimmed. */
  let writing: Promise<void> = Promise.resolve();
  let waiting = 0;

  function log(source: LogSource, text: string): void {
    const line = redact(`[${source}] ${text}`);
    ring.push(line);
    if (ring.length > keptLines) ring.shift();
    // More of them than the disk takes would fill the memory.
    if (waiting === mostWaiting) return;
    waiting++;
    writing = writing
      .then(() => write(line))
      .finally(() => {
        waiting--;
      });
  }

  return {
    log,
    redact,
    /** Hides it from now on, wherever it stands. */
    hide(secret: string | null | undefined): void {
      if (secret && secret.length >= 8) secrets.add(secret);
    },
    recent: (): string[] => [...ring],
    /** A file that couldn't be written gets another chance. */
    reopen(): void {
      isBroken = false;
    },
    async close(): Promise<void> {
      await writing;
      await close();
    },
  };
}

export type RuntimeLog = ReturnType<typeof createRuntimeLog>;

/**
 * Hands on the lines of a stream. One without an end is cut, and a program that prints faster than they are read has to
 * wait.
 */
export async function readLines(
  stream: Readable | null,
  onLine: (line: string) => void,
  onError: (message: string) => void,
): Promise<void> {
  let rest = '';
  let count = 0;
  stream?.setEncoding('utf8');
  try {
    for await (const text of stream ?? []) {
      const lines = (rest + text).split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines) {
        onLine(line.replace(/\r$/, ''));
        if (++count % linesAtOnce === 0) await sleep(5);
      }
      if (rest.length <= longestLine) continue;
      onLine(`${rest.slice(0, longestLine)} …[超长行已截断]`);
      rest = '';
    }
    if (rest) onLine(rest);
  } catch (error) {
    onError(errorMessage(error));
  }
}
