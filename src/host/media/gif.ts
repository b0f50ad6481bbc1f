import { join } from 'node:path';
import { outputAs } from './ffmpeg';
import type { MediaTools } from './jobFiles';

interface GifOptions {
  /** ffmpeg's arguments for the film. */
  input: string[];
  /** The filters that its pictures go through. */
  pictures: string;
  colours: string;
  folder: string;
  output: string;
}

interface Watch {
  signal: AbortSignal;
  onProgress(seconds: number): void;
}

/**
 * A GIF's colours are chosen from all of its pictures, and are needed before the first one is written. In a single run
 * the whole film would wait in memory for them, so it is read twice.
 */
export async function encodeGif(
  { ffmpeg }: MediaTools,
  { input, pictures, colours, folder, output }: GifOptions,
  { signal, onProgress }: Watch,
): Promise<void> {
  const palette = join(folder, 'palette.png');
  let seen = 0;
  await ffmpeg.run(
    [
      ...input,
      '-filter_complex',
      `[0:v]${pictures},split[a][b];[a]palettegen=max_colors=${colours}[p]`,
      ...['-map', '[p]', '-c:v', 'png', ...outputAs('image2pipe', palette)],
      // The palette comes at the very end. Pictures that go nowhere tell how far it is.
      ...['-map', '[b]', '-f', 'null', '-'],
    ],
    {
      signal,
      onProgress(seconds) {
        seen = seconds;
        onProgress(seconds / 2);
      },
    },
  );
  await ffmpeg.run(
    [
      ...input,
      ...['-f', 'png_pipe', '-i', `file:${palette}`],
      ...['-filter_complex', `[0:v]${pictures}[v];[v][1:v]paletteuse=dither=bayer`],
      ...['-loop', '0', '-an', ...outputAs('gif', output)],
    ],
    { signal, onProgress: seconds => onProgress((seen + seconds) / 2) },
  );
}
