import { realpath } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { MusicVideoRequest } from '@/common/bridge/mediaOpsApi';
import { isRecordId } from '@/common/recordId';
import { bytesFromPayload } from '../bytesFromPayload';
import type { HostStorage } from '../storage/hostStorage';
import { isFile, isInsideFolder } from '../storage/paths';
import { stillFilm } from './colours';
import { type Ffmpeg, fastStart, localInput, outputAs } from './ffmpeg';
import { inWorkFolder, type MediaTools, outputPath, writeInput, writeOutput } from './jobFiles';

export type SongPlaces = Pick<HostStorage, 'getStorageRoot' | 'assetCacheDir'>;

const realFolder = (folder: string) => realpath(folder).catch(() => folder);

/** The song's real file. Only those of the studio may be read: the path comes from a page. */
export async function resolveMusicAudioPath(audioPath: unknown, places: SongPlaces): Promise<string> {
  const missing = '找不到音频文件，无法合成视频。';
  if (typeof audioPath !== 'string' || !isAbsolute(audioPath)) throw new Error(missing);
  const path = await realpath(audioPath).catch(() => {
    throw new Error(missing);
  });
  const folders = [places.getStorageRoot(), places.assetCacheDir].filter(folder => isAbsolute(folder));
  const allowed = await Promise.all(folders.map(realFolder));
  if (!allowed.some(folder => isInsideFolder(folder, path)) || !(await isFile(path)))
    throw new Error('音频路径不在允许的目录内');
  return path;
}

/** The length of a sound from its first sample to its last. What a file says of itself may be an estimate. */
async function heardSeconds(ffmpeg: Ffmpeg, path: string): Promise<number> {
  let seconds = 0;
  const onProgress = (time: number) => {
    seconds = time;
  };
  await ffmpeg.run([...localInput(path), '-map', '0:a:0', '-f', 'null', '-'], { onProgress });
  return seconds;
}

/** A song with its cover as a film, below the storage root. */
export async function composeMusicVideo(
  tools: MediaTools,
  request: MusicVideoRequest,
  places: SongPlaces,
): Promise<{ path: string }> {
  const { id, coverPngBytes, audioPath } = request ?? {};
  if (!isRecordId(id)) throw new Error('歌曲编号不合法，无法合成视频。');
  const cover = bytesFromPayload(coverPngBytes);
  if (!cover?.length) throw new Error('封面图为空，无法合成视频。');
  const song = await resolveMusicAudioPath(audioPath, places);
  const path = await outputPath(tools, places.getStorageRoot(), 'videos', `music-${id}.mp4`);

  await inWorkFolder(tools, async folder => {
    const picture = await writeInput(join(folder, 'cover.png'), cover);
    const args = (seconds: number) => [
      ...['-abort_on', 'empty_output', ...localInput(picture), ...localInput(song)],
      // A sound file may hold a picture of its own.
      ...['-map', '0:v:0', '-map', '1:a:0'],
      ...stillFilm,
      ...['-c:v', 'libx264', '-preset', 'veryfast', '-tune', 'stillimage', '-pix_fmt', 'yuv420p'],
      ...['-c:a', 'aac', '-b:a', '256k'],
      ...['-t', seconds.toFixed(3)],
      ...fastStart,
    ];
    await writeOutput(path, async part => {
      const seconds = await heardSeconds(tools.ffmpeg, song);
      await tools.ffmpeg.run([...args(seconds), ...outputAs('mp4', part)]);
    }).catch(cause => {
      throw new Error(`合成视频失败：${cause instanceof Error ? cause.message : cause}`, { cause });
    });
  });
  return { path };
}
