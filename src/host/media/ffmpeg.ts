import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';

/** Formats that hold their media themselves. A playlist under a film's name could make ffmpeg read any other file. */
const containers =
  'mov,matroska,avi,flv,mpegts,mpeg,asf,ogg,mxf,m4v,gif,mp3,wav,aac,flac,png_pipe,jpeg_pipe,webp_pipe,bmp_pipe';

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
export const outputAs = (format: string, path: string) => ['-f', format, '-y', `file:${path}`];

export const fastStart = ['-movflags', '+faststart'];
export const evenSize = 'scale=trunc(iw/2)*2:trunc(ih/2)*2';

export const isNoAudioError = (text: string) => /matches no streams|does not contain any stream/i.test(text);

interface RunOptions {
  /** Kills the run, also one that hasn't begun. */
  signal?: AbortSignal;
  /** Hears the seconds of output that are done. */
  onProgress?(seconds: number): void;
}

export interface Ffmpeg {
  /** Fails with the cause on the first line, and all that ffmpeg complained of below it. */
  run(args: readonly string[], options?: RunOptions): Promise<void>;
  /** What ffmpeg says about a file when it opens it. */
  describe(path: string): Promise<string>;
}

const running = new Set<ChildProcess>();
process.once('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});

export function createFfmpeg(getFfmpegPath: () => string): Ffmpeg {
  /** Settles only when the process is gone, so that nothing still writes what the caller removes. */
  function start(args: readonly string[], { signal, onProgress }: RunOptions) {
    return new Promise<{ code: number | null; stderr: string }>((resolve, reject) => {
      signal?.throwIfAborted();
      const child = spawn(getFfmpegPath(), ['-nostdin', '-hide_banner', ...args], { windowsHide: true });
      const kill = () => child.kill('SIGKILL');
      let stderr = '';
      running.add(child);
      signal?.addEventListener('abort', kill);
      child.stderr.setEncoding('utf8').on('data', text => {
        stderr = (stderr + text).slice(-64_000);
      });
      createInterface(child.stdout).on('line', line => {
        const microseconds = /^out_time_us=(\d+)$/.exec(line)?.[1];
        if (microseconds) onProgress?.(Number(microseconds) / 1e6);
      });
      child.on('error', reject);
      child.on('close', code => {
        running.delete(child);
        signal?.removeEventListener('abort', kill);
        resolve({ code, stderr });
      });
    });
  }

  return {
    async run(args, options = {}) {
      const { code, stderr } = await start(['-v', 'error', '-progress', 'pipe:1', ...args], options);
      options.signal?.throwIfAborted();
      if (code !== 0)
        throw new Error(stderr.trim().replace(/^\[[^\]]+\] /, '') || `ffmpeg 意外退出（${code}）`);
    },
    describe: async path => (await start(localInput(path), { signal: AbortSignal.timeout(10_000) })).stderr,
  };
}
