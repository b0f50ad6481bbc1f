/*
 * Runs yt-dlp once for a link and picks the film's words from the JSON that it prints. `ask` turns
 * the end of the process into an answer or an error, `parse` finds the film's record, and four of
 * its fields are the candidates for the text.
 */
import { execFile } from 'node:child_process';
import { isRecord } from '@/common/isRecord';
import { cleanCopyText, type PageCopy, pickCopyText } from './copyText';

const timeoutMs = 22_000;
const largestAnswer = 64 * 1024 * 1024;
const question = [
  ...['--dump-single-json', '--quiet', '--skip-download', '--no-playlist', '--no-cache-dir'],
  ...['--socket-timeout', '18', '--retries', '1'],
];

const ask = (path: string, link: string): Promise<string> =>
  new Promise((resolve, reject) => {
    const limits = { timeout: timeoutMs, killSignal: 'SIGKILL', maxBuffer: largestAnswer } as const;
    execFile(path, [...question, link], { ...limits, windowsHide: true }, (error, answer, complaint) => {
      // The order matters: a process killed at the time limit comes first, then Node's own errors,
      // whose `code` is a string such as ENOENT. A number is the program's exit code.
      if (error?.killed) reject(new Error(`yt-dlp 超时（${timeoutMs / 1000}s）`));
      else if (typeof error?.code === 'string') reject(error);
      else if (error || !answer.trim())
        reject(new Error(complaint.trim().slice(0, 200) || 'yt-dlp 返回非零退出码'));
      else resolve(answer);
    });
  });

function parse(answer: string): Record<string, unknown> {
  try {
    const film: unknown = JSON.parse(answer);
    // In an answer with `entries`, the first record is the film; without a usable one, the outer
    // record is taken.
    const first = isRecord(film) && Array.isArray(film.entries) ? film.entries[0] : undefined;
    if (isRecord(first)) return first;
    if (isRecord(film)) return film;
  } catch {}
  throw new Error('yt-dlp 输出无法解析为 JSON');
}

/** The words of a film as yt-dlp finds them. */
export async function extractWithYtDlp(link: URL, path: string): Promise<PageCopy> {
  const film = parse(await ask(path, link.href));
  const [description, title, fullTitle, otherTitle] = ['description', 'title', 'fulltitle', 'alt_title'].map(
    field => String(film[field] ?? ''),
  ) as [string, string, string, string];
  return {
    text: pickCopyText([description, title, fullTitle, otherTitle]).text,
    title: cleanCopyText(title || fullTitle),
  };
}
