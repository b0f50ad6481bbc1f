import { isRemoteOnly, type MusicAudioRef, type MusicStems, type MusicWork } from './musicWork';

/** The tracks to show. Those of an earlier split stay when the next one fails. */
export const finishedStems = ({ stems }: MusicWork): MusicStems | undefined =>
  stems?.status === 'generating' ? undefined : stems;

export const isMissing = (audio: MusicAudioRef | undefined): audio is MusicAudioRef =>
  audio !== undefined && isRemoteOnly(audio);

/** Whether some file of a finished song is only on the maker's side. */
export function hasRemoteMedia(song: MusicWork): boolean {
  const stems = finishedStems(song);
  const files = [song.audio, stems?.midi, stems?.archive, ...(stems?.tracks.map(({ audio }) => audio) ?? [])];
  return song.status === 'done' && files.some(isMissing);
}

/** Whether an earlier page has left something to do for the song. */
export const isUnfinished = (song: MusicWork): boolean =>
  song.status === 'generating' || song.stems?.status === 'generating' || hasRemoteMedia(song);
