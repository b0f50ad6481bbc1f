import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';

/** Formats that hold their media themselves. A playlist under a film's name could make ffmpeg read any other file. */
const containers =
  'mov,matroska,avi,flv,mpegts,mpeg,asf,ogg,mxf,m4v,gif,mp3,wav,aac,flac,aiff,amr,caf,png_pipe,jpeg_pipe,webp_pipe,bmp_pipe';

/** With the protocol named, no path is read as an option or an address. */
export const localInput = (path: string) => [
  '-protocol_whitelist',
  'file',
  '-format_whitelist',
  containers,
  '-i',
  `file:${path}`,
];

export const remoteInput = (url: string) => [
  '-protocol_whitelist',
  'http,https,tcp,tls',
  '-format_whitelist',
  containers,
  '-rw_timeout',
  '15000000',
  '-i',
  url,
];

/** The format is named, since the name of a file that still grows doesn't tell it. */
export const rewrittenAs = (format: string, path: string) => ['-f', format, '-y', `file:${path}`];
/** ffmpeg would copy a source's fields into whatever it makes: also the place where a film was taken. */
export const outputAs = (format: string, path: string) => [
  '-map_metadata',
  '-1',
  ...rewrittenAs(format, path),
];

export const fastStart = ['-movflags', '+faststart'];
/** A sound that sets in late keeps its place: silence fills the time before it, and every gap. */
export const fromStart = ['-af', 'aresample=async=1:first_pts=0'];

export const evenSize = 'scale=trunc(iw/2)*2:trunc(ih/2)*2';
/** For the pictures of camcorders and DVDs, which players stretch. They get the size that `readShownSize` tells. */
export const squarePixels = "scale='if(lt(abs(sar-1),0.02),iw,round(iw*sar/2)*2)':ih";

export const isNoAudioError = (text: string) => /matches no streams|does not contain any stream/i.test(text);

interface RunOptions {
  /** Kills the run, also one that hasn't begun. */
  signal?: AbortSignal;
  /** Kills a run that takes longer. It fails with a `RunTimeout`, as does the next. */
  timeoutMs?: number;
  /** Kills a run that has printed nothing for so long, not even its progress: ten minutes, unless it says otherwise. */
  silenceMs?: number;
  /** Hears the seconds of output that are done. */
  onProgress?(seconds: number): void;
  /** Hears every line that it prints, however many there are. */
  onLine?(line: string): void;
  /** Where filters look for files without a path. */
  workingFolder?: string;
}

export class RunTimeout extends Error {
  override name = 'RunTimeout';
}

export interface Ffmpeg {
  /** Fails with the cause on the first line, and all that ffmpeg complained of below it. */
  run(args: readonly string[], options?: RunOptions): Promise<void>;
  /** Answers ffmpeg's words about a file. It fails only when a limit is given, and that passes. */
  describe(path: string, timeoutMs?: number): Promise<string>;
}

/** Moving the index of a long film to its front, on a slow disk, takes minutes without a word. */
const usualSilenceMs = 600_000;

const running = new Set<ChildProcess>();
process.once('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});

/** Only the end of ffmpeg's complaints is kept: a damaged film brings one for every frame. */
const longestComplaint = 64_000;

/** `owner` ends every run, for whoever they are made. */
export function createFfmpeg(getFfmpegPath: () => string, owner?: AbortSignal): Ffmpeg {
  /** Settles only when the process is gone, so that nothing still writes what the caller removes. */
  function start(args: readonly string[], options: RunOptions) {
    const { signal, timeoutMs, silenceMs, onProgress, onLine, workingFolder } = options;
    const limit = new AbortController();
    const stop = AbortSignal.any([owner, signal, limit.signal].filter(one => one !== undefined));
    return new Promise<{ code: number | null; stderr: string; stop: AbortSignal }>((resolve, reject) => {
      stop.throwIfAborted();
      const child = spawn(getFfmpegPath(), ['-nostdin', '-hide_banner', ...args], {
        windowsHide: true,
        cwd: workingFolder,
      });
      child.on('error', reject);
      // With too many files open there is no child to hear.
      if (!child.stdout) return;
      const kill = () => child.kill('SIGKILL');
      const expire = (ms: number) => limit.abort(new RunTimeout(`ffmpeg 超时（${ms / 1000} 秒）`));
      const deadline = timeoutMs && setTimeout(expire, timeoutMs, timeoutMs);
      const silence = silenceMs ? setTimeout(expire, silenceMs, silenceMs) : undefined;
      let stderr = '';
      running.add(child);
      stop.addEventListener('abort', kill);
      child.stderr.setEncoding('utf8').on('data', text => {
        silence?.refresh();
        stderr = (stderr + text).slice(-longestComplaint);
      });
      if (onLine) createInterface(child.stderr).on('line', onLine);
      createInterface(child.stdout).on('line', line => {
        silence?.refresh();
        const microseconds = /^out_time_us=(\d+)$/.exec(line)?.[1];
        if (microseconds) onProgress?.(Number(microseconds) / 1e6);
        onLine?.(line);
      });
      function settle() {
        running.delete(child);
        clearTimeout(deadline);
        clearTimeout(silence);
        stop.removeEventListener('abort', kill);
      }
      child.on('error', settle);
      child.on('close', code => {
        settle();
        resolve({ code, stderr, stop });
      });
    });
  }

  return {
    async run(args, options = {}) {
      const { code, stderr, stop } = await start(['-v', 'error', '-progress', 'pipe:1', ...args], {
        silenceMs: usualSilenceMs,
        ...options,
      });
      stop.throwIfAborted();
      if (code !== 0)
        throw new Error(stderr.trim().replace(/^\[[^\]]+\] /, '') || `ffmpeg 意外退出（${code}）`);
    },
    async describe(path, timeoutMs) {
      const { stderr, stop } = await start(localInput(path), { timeoutMs: timeoutMs ?? 10_000 });
      if (timeoutMs) stop.throwIfAborted();
      return stderr;
    },
  };
}
