import { failedAt } from '@/common/errors';
import { askMediaJob } from '@/storage/media/hostJobs';
import { resolveMusicAudioPath } from '../../media/musicFiles';
import type { MusicWork } from '../../model/musicWork';
import { renderCoverPng } from './renderCoverPng';

type FilmedSong = Pick<MusicWork, 'id' | 'audio' | 'cover'>;

const usualCollaborators = {
  findFile: resolveMusicAudioPath,
  drawCover: renderCoverPng,
  compose: (request: {
    id: string;
    coverPngBytes: Uint8Array<ArrayBuffer>;
    audioPath: string;
  }): Promise<{ path: string }> => askMediaJob('composeMusicVideo', () => request),
};

export function createVideoComposer({ findFile, drawCover, compose } = usualCollaborators) {
  /** The last film of each song that isn't done: the next one waits for it, since both have one name. */
  const running = new Map<string, Promise<unknown>>();

  async function make({ id, audio, cover }: FilmedSong): Promise<string> {
    if (!audio) throw new Error('作品没有音频，无法合成视频');
    const [audioPath, coverPngBytes] = await Promise.all([
      findFile(audio),
      drawCover(cover).catch(error => {
        throw failedAt('封面导出失败', error);
      }),
    ]);
    const { path } = await compose({ id, coverPngBytes, audioPath }).catch(error => {
      throw failedAt('合成视频失败', error);
    });
    return path;
  }

  /** A film of a song's sound over its cover. Answers the path of the file. */
  return function composeSongVideo(song: FilmedSong): Promise<string> {
    const before = running.get(song.id) ?? Promise.resolve();
    const film = before.then(
      () => make(song),
      () => make(song),
    );
    running.set(song.id, film);
    const forget = () => running.get(song.id) === film && running.delete(song.id);
    film.then(forget, forget);
    return film;
  };
}

export const composeSongVideo = createVideoComposer();
