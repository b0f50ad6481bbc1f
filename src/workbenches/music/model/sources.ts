import type { MusicRemix, MusicWork, SourceSnapshot } from './musicWork';

/** Marks references that the library doesn't hold: a sound of the canvas, an asset, a cut. */
const externalPrefix = 'external:';

export const isExternalSongId = (id: string | null | undefined): boolean =>
  Boolean(id?.startsWith(externalPrefix));

export const externalSongId = (key: string, now: number, random: () => number = Math.random): string =>
  `${externalPrefix}${key}:${now}${Math.floor(random() * 1e6)}`;

/** The key that a reference was made for; nothing for songs of the library. */
export const externalSongKey = (id: string): string | undefined =>
  isExternalSongId(id) ? id.slice(externalPrefix.length, id.lastIndexOf(':')) : undefined;

type SongFacts = Omit<SourceSnapshot, 'audio'> & Partial<Pick<SourceSnapshot, 'audio'>>;

/** A reference as the song that it would be in the library. */
export const externalSong = (
  id: string,
  createdAt: number,
  facts: SongFacts,
  cover: MusicWork['cover'] = { palette: 0, motif: 'vinyl', seed: 1 },
): MusicWork => ({
  id,
  createdAt,
  status: 'done',
  kind: 'create',
  engine: 'minimax-2.6',
  prompt: '',
  style: '',
  cover,
  ...facts,
});

export function snapshotOf(source: MusicWork): SourceSnapshot | undefined {
  const { title, lyrics, instrumental, audio, bpm, durationSec } = source;
  if (!isExternalSongId(source.id) || !audio) return undefined;
  return {
    title,
    lyrics,
    instrumental,
    audio,
    ...(bpm !== undefined && { bpm }),
    ...(durationSec !== undefined && { durationSec }),
  };
}

/** The song that a remix was made from: one of the library, or an outside reference as the remix remembers it. */
export function findRemixSource(
  remix: MusicRemix,
  find: (id: string) => MusicWork | undefined,
): MusicWork | undefined {
  const { sourceId, sourceSnapshot } = remix;
  return find(sourceId) ?? (sourceSnapshot && externalSong(sourceId, 0, sourceSnapshot));
}
