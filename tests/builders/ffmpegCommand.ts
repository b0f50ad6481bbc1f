import { runFfmpeg } from '../../sandbox/media/ffmpeg.ts';

/** Runs in Node for a test in the browser. Bytes travel as base64. */
export async function ffmpegCommand(_context: unknown, args: string[], output: string, input?: string) {
  const inputs: Record<string, Uint8Array> =
    input === undefined ? {} : { input: Buffer.from(input, 'base64') };
  return (await runFfmpeg(args, output, inputs)).toString('base64');
}
