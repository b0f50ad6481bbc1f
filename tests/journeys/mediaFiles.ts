import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type ClipWish, makeClip } from '@sandbox/media/clip';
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

async function keep({ folder }: Place, name: string, bytes: Uint8Array): Promise<MediaFile> {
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

/** Six characters last about a second. */
export async function newSound(place: Place, name: string, text = '海边的风很大，远处有船经过，天快黑了。') {
  return keep(place, `${name}.mp3`, await makeSpeech(text));
}
