import { commands } from 'vitest/browser';

// For tests in the browser: ffmpeg makes their media, and reads back what they wrote.

declare module 'vitest/browser' {
  interface BrowserCommands {
    ffmpeg(args: string[], output: string, input?: string): Promise<string>;
  }
}

function toBase64(blob: Blob): Promise<string> {
  return new Promise(resolve => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).replace(/^.*;base64,/, ''));
    reader.readAsDataURL(blob);
  });
}

/** `line` is split at its blanks. It names the given file "input". */
export async function ffmpeg(line: string, output: string, input?: Blob): Promise<File> {
  const made = await commands.ffmpeg(
    line.split(' ').filter(Boolean),
    output,
    input && (await toBase64(input)),
  );
  return new File([Uint8Array.from(atob(made), character => character.charCodeAt(0))], output);
}

export const FILM_SIZE = { width: 128, height: 72 };

/** Eight stripes give the frame's number in binary, the lowest bit on the left. No codec changes that. */
const STRIPES = "geq=lum='16+219*mod(floor(N/pow(2,floor(8*X/W))),2)':cb=128:cr=128";

export function countingFilm(
  name: string,
  { seconds = 4, fps = 30, filter = 'null', sound = '', options = '' } = {},
): Promise<File> {
  const picture = `-f lavfi -i color=s=128x72:r=${fps},format=yuv420p,${STRIPES},${filter}`;
  return ffmpeg(`${picture} ${sound && `-f lavfi -i ${sound}`} -t ${seconds} -g 30 ${options}`, name);
}

/** Reads the number from the brightness of the eight stripes. */
export const frameNumber = (stripes: Iterable<number>) =>
  [...stripes].reduce((sum, brightness, bit) => sum + (brightness > 128 ? 2 ** bit : 0), 0);

/** The number that each frame of a film shows. `filter` first picks the part or turns it upright. */
export async function readFrameNumbers(film: Blob, filter = 'null'): Promise<number[]> {
  const line = `-i input -fps_mode passthrough -vf ${filter},format=gray,scale=8:1:flags=area -f rawvideo`;
  const bytes = new Uint8Array(await (await ffmpeg(line, 'frames', film)).arrayBuffer());
  return Array.from({ length: bytes.length / 8 }, (_, frame) =>
    frameNumber(bytes.subarray(frame * 8, frame * 8 + 8)),
  );
}

/** The left side at 48 kHz, from the file's time zero. */
export async function readSound(file: Blob): Promise<Float32Array> {
  const line = '-i input -vn -af pan=mono|c0=c0,aresample=48000:first_pts=0 -f f32le';
  return new Float32Array(await (await ffmpeg(line, 'sound', file)).arrayBuffer());
}

/** The seconds at which sound sets in after a silence. */
export function onsets(samples: Float32Array, sampleRate = 48_000): number[] {
  const found: number[] = [];
  let lastLoud = Number.NEGATIVE_INFINITY;
  samples.forEach((sample, index) => {
    if (Math.abs(sample) < 0.15) return;
    if (index - lastLoud > sampleRate / 20) found.push(index / sampleRate);
    lastLoud = index;
  });
  return found;
}
