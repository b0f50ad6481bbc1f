/*
 * Copies a song's remote files to local storage and then swaps the links in its record. Files are
 * fetched one after another, and a failed one is logged and keeps its link without stopping the
 * rest. All the swaps go into one patch at the end.
 */
import { isRemoteOnly, type MusicAudioRef } from '../model/musicWork';
import { finishedStems, hasRemoteMedia, isMissing } from '../model/unfinished';
import { type JobCollaborators, jobLog } from './songRun';

type Backfilling = Pick<JobCollaborators, 'store' | 'media'>;

/** Brings what is missing to this machine. The song may change meanwhile: only what is still the same link gives way. */
export async function backfillSong({ store, media }: Backfilling, id: string): Promise<void> {
  const song = store.get(id);
  if (!song || !hasRemoteMedia(song)) return;
  // From a file's old `assetUrl` to its local copy.
  const brought = new Map<string, MusicAudioRef>();

  async function bring(audio: MusicAudioRef | undefined, kind?: 'midi' | 'archive') {
    if (!isMissing(audio)) return;
    try {
      const copy = await media.persistRemoteAudio(audio.remoteUrl ?? audio.assetUrl, kind);
      // A copy that is still only remote is no gain and is left out.
      if (!isRemoteOnly(copy)) brought.set(audio.assetUrl, copy);
    } catch (error) {
      jobLog.warn('补落盘失败，这个文件仍用上游链接', error);
    }
  }

  try {
    const stems = finishedStems(song);
    await bring(song.audio);
    for (const { audio } of stems?.tracks ?? []) await bring(audio);
    await bring(stems?.midi, 'midi');
    await bring(stems?.archive, 'archive');

    // Read again, since the downloads took time. A file whose `assetUrl` has changed meanwhile
    // finds no match in `brought` and stays as it is.
    const latest = store.get(id);
    if (!latest || brought.size === 0) return;
    const local = <Audio extends MusicAudioRef | undefined>(audio: Audio): Audio | MusicAudioRef =>
      (audio && brought.get(audio.assetUrl)) ?? audio;
    const split = finishedStems(latest);
    await store.patch(id, {
      audio: local(latest.audio),
      ...(split && {
        stems: {
          ...split,
          tracks: split.tracks.map(track => ({ ...track, audio: local(track.audio) })),
          midi: local(split.midi),
          archive: local(split.archive),
        },
      }),
    });
  } catch (error) {
    jobLog.warn('补落盘失败，作品仍用上游链接', error);
  }
}
