import { mapWithLimit } from '@/common/async';
import { extensionOf } from '@/common/mediaTypes';
import type { GatewayTaskStatus } from '@/models/tasks/gatewayTask';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import type { OrderKind } from '@/orders/records';
import { fileNameFromUrl } from '../media/fileNameFromUrl';
import type { MusicAudioRef, MusicStems } from '../model/musicWork';
import type { MusicGateway } from './gatewayClient';

/** The maker forgets what was prepared for a song after a day. */
export const preparationLastsMs = 24 * 60 * 60 * 1000;

interface Collaborators {
  api: Pick<MusicGateway, 'wait'>;
  media: {
    /** Fails where the file can't be had or stored. */
    persistRemoteAudio(url: string, kind?: 'midi' | 'archive'): Promise<MusicAudioRef>;
  };
}

/** The sound of a song. Suno makes two for one order, and bills both. */
export interface OrderedSong extends MusicAudioRef {
  second?: MusicAudioRef;
}

const urlsOf = ({ resultUrl, results = [] }: GatewayTaskStatus): string[] => {
  const listed = results.flatMap(({ url }) => url || []);
  return listed.length > 0 ? listed : [resultUrl ?? ''].filter(Boolean);
};

/** Written beside the tracks by some makers: nothing that one could listen to. */
const sideFiles = ['json', 'txt', 'pdf', 'lrc', 'srt', 'png', 'jpg', 'jpeg', 'webp'];

/** Tracks of a song can be large: more at a time would fill the memory. */
const tracksAtOnce = 2;

function stemFiles(task: GatewayTaskStatus) {
  const files = urlsOf(task).map(url => {
    const name = fileNameFromUrl(url);
    return { url, name, extension: extensionOf(name) };
  });
  const midi = files.find(({ extension }) => extension === 'mid' || extension === 'midi');
  const archive = files.find(({ extension }) => extension === 'zip');
  const others = ['mid', 'midi', 'zip', ...sideFiles];
  const tracks = files.filter(({ extension }) => !others.includes(extension));
  if (tracks.length === 0 && !archive) throw new TaskFailedError('分离未返回音轨');
  return { tracks: tracks.map(({ name, url }) => ({ name, url })), midi: midi?.url, archive: archive?.url };
}

/** The kinds of orders that the user pays for in music. */
export function musicOrders({ api, media }: Collaborators) {
  /** An upload or a preparation: its answer is an id. */
  const preparation: OrderKind<string, GatewayTaskStatus> = {
    name: 'music.preparation',
    collect: api.wait,
    lastsMs: preparationLastsMs,
  };

  /** What comes beside the main thing doesn't hold it up: if it can't be had now, a later start fetches it. */
  const accompany = (url: string, kind?: 'midi' | 'archive') =>
    media.persistRemoteAudio(url, kind).catch((): MusicAudioRef => ({ assetUrl: url, remoteUrl: url }));

  // Orders of earlier versions hold one address.
  const song: OrderKind<string, string | string[], OrderedSong> = {
    name: 'music.song',
    async collect(taskId, access) {
      const urls = urlsOf(await api.wait(taskId, access));
      const [url] = urls;
      if (!url) throw new TaskFailedError('任务已成功，但未返回音频');
      const formatOf = (address: string) => extensionOf(fileNameFromUrl(address));
      // Covers and films come beside the sounds.
      return urls.filter(other => formatOf(other) === formatOf(url)).slice(0, 2);
    },
    async keep(made) {
      const [first = '', second] = [made].flat();
      const audio = await media.persistRemoteAudio(first);
      return second ? { ...audio, second: await accompany(second) } : audio;
    },
  };

  const stems: OrderKind<
    string,
    ReturnType<typeof stemFiles>,
    Pick<MusicStems, 'tracks' | 'midi' | 'archive'>
  > = {
    name: 'music.stems',
    collect: async (taskId, access) => stemFiles(await api.wait(taskId, access)),
    async keep({ tracks, midi, archive }) {
      const bring = tracks.length > 0 ? accompany : media.persistRemoteAudio;
      return {
        tracks: await mapWithLimit(tracks, tracksAtOnce, async ({ name, url }) => ({
          name,
          audio: await media.persistRemoteAudio(url),
        })),
        midi: midi ? await bring(midi, 'midi') : undefined,
        archive: archive ? await bring(archive, 'archive') : undefined,
      };
    },
  };
  return { preparation, song, stems };
}

/** The answer is the text itself. */
export const textOrder: OrderKind<never, string> = { name: 'music.text' };
