import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type ClipWish, makeClip } from '@sandbox/media/clip';
import { runFfmpeg } from '@sandbox/media/ffmpeg';
import { makePicture, type PictureWish } from '@sandbox/media/picture';
import { makeSpeech } from '@sandbox/media/speech';
import { toAssetUrl } from '@/common/assetUrl';
import type { Device } from './studio';

/** A real medium on the device's disk, outside the storage root. */
export interface MediaFile {
  path: string;
  /** What a node holds as its `image`, `video` or `audio`. */
  url: string;
}

type Place = Pick<Device, 'folder'>;

export async function keep({ folder }: Place, name: string, bytes: Uint8Array): Promise<MediaFile> {
  await mkdir(join(folder, 'media'), { recursive: true });
  const path = join(folder, 'media', name);
  await writeFile(path, bytes);
  return { path, url: toAssetUrl(path) };
}

/** It shows its name, and every name has its own colours. */
export async function newPicture(place: Place, name: string, wish: Partial<PictureWish> = {}) {
  const picture = await makePicture({ width: 640, height: 360, prompt: name, references: 0, ...wish });
  return keep(place, `${name}.${wish.format ?? 'png'}`, picture);
}

export async function newFilm(place: Place, name: string, wish: Partial<ClipWish> = {}) {
  const usual = { seconds: 3, width: 640, height: 360, sound: true, prompt: name, references: 0 };
  return keep(place, `${name}.mp4`, await makeClip({ ...usual, ...wish }));
}

/** A film of one colour after the other, in which somebody speaks from the given second on. */
export async function newShots(
  place: Place,
  name: string,
  shots: readonly [colour: string, seconds: number][],
  speaksAt = 0,
) {
  const pictures = shots.flatMap(([colour, seconds]) => [
    ...['-f', 'lavfi'],
    ...['-i', `color=${colour}:s=640x360:r=25:d=${seconds}`],
  ]);
  const seconds = shots.reduce((sum, [, length]) => sum + length, 0);
  const joined = `concat=n=${shots.length}[film];[${shots.length}:a]adelay=${speaksAt * 1000}:all=1,apad[voice]`;
  const args = [
    ...[...pictures, '-i', 'voice.mp3', '-filter_complex', joined, '-map', '[film]', '-map', '[voice]'],
    ...['-t', String(seconds), '-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'],
  ];
  const voice = await makeSpeech('海边的风很大。');
  return keep(place, `${name}.mp4`, await runFfmpeg(args, 'film.mp4', { 'voice.mp3': voice }));
}

/** Six characters last about a second. */
export async function newSound(place: Place, name: string, text = '海边的风很大，远处有船经过，天快黑了。') {
  return keep(place, `${name}.mp3`, await makeSpeech(text));
}
