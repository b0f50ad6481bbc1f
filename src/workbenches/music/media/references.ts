/*
 * Gathers sounds that a remix can go by and turns a chosen one into a song. Canvas nodes become
 * candidates with a title and, where known, a length; importing a candidate first stores its
 * audio, then reads the format from the stored bytes, and finally builds a work from both. Nothing
 * here puts that work into the library.
 */
import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import type { CanvasNode } from '@/canvas/model/records';
import { trimmedText } from '@/common/texts';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { coverFor } from '../model/covers';
import type { MusicAudioRef, MusicWork } from '../model/musicWork';
import { externalSong, externalSongId } from '../model/sources';
import { readMusicAudio } from './musicFiles';
import { sniffAudioFormat } from './sniffAudioFormat';

/** A sound that may become the reference of a remix. */
export interface ReferenceCandidate {
  /** "canvas:" and the node's id; of library items a key of theirs. */
  key: string;
  origin: 'canvas' | 'library';
  title: string;
  audioUrl: string;
  lyrics: string;
  durationSec?: number;
}

/** The sounds of a canvas, in the order of its nodes. */
export function collectCanvasAudioCandidates(
  nodes: readonly Pick<CanvasNode, 'id' | 'data' | 'hidden'>[],
): ReferenceCandidate[] {
  // Raised only when a title falls through to the last choice, so the numbers have no gaps.
  let unnamed = 0;
  return nodes.flatMap(({ id, data, hidden }) => {
    const audioUrl = trimmedText(data.audio);
    // An empty array makes flatMap leave the node out.
    if (hidden || !audioUrl) return [];
    // An automatic number name counts as no name, which lets the more telling fields below go
    // first.
    const name = trimmedText(data.name);
    const title =
      (isAutoNumberName(name) ? '' : name) ||
      trimmedText(data.autoName) ||
      trimmedText(data.audioTitle) ||
      trimmedText(data.fileName) ||
      trimmedText(data.label) ||
      `画布音频 ${++unnamed}`;
    // A missing length becomes NaN and fails the test below, as do zero and Infinity, so the field
    // is then left out.
    const durationSec = Number(data.audioDuration);
    return {
      key: `canvas:${id}`,
      origin: 'canvas' as const,
      title,
      audioUrl,
      lyrics: trimmedText(data.audioLyrics),
      ...(durationSec > 0 && Number.isFinite(durationSec) && { durationSec }),
    };
  });
}

const storeReference = async (url: string): Promise<MusicAudioRef> => ({
  assetUrl: await persistLibraryMedia(url, 'audio'),
});

const readReferenceBytes = async (audio: MusicAudioRef): Promise<Uint8Array> =>
  new Uint8Array(await (await readMusicAudio(audio)).arrayBuffer());

/** Keeps a copy of the sound, and answers it as a song that the library doesn't hold. */
export async function importReferenceSong(
  { key, audioUrl, title, lyrics, durationSec }: ReferenceCandidate,
  { persist = storeReference, readBytes = readReferenceBytes, now = Date.now, rand = Math.random } = {},
): Promise<MusicWork> {
  const { assetUrl, localFilePath } = await persist(audioUrl);
  // Anything but an asset address means that no copy was kept, and the song would hang on a
  // foreign address.
  if (!assetUrl.startsWith('asset://')) throw new Error('参考音乐保存失败，请重试');
  // Only these two fields are carried over from what `persist` answers.
  const stored = { assetUrl, ...(localFilePath && { localFilePath }) };
  // If the bytes can't be read or tell nothing, the audio comes back without a format and the
  // import goes on.
  const audio = await sniffAudioFormat(stored, readBytes);
  // Taken once, so that the id and the song carry the same moment.
  const time = now();
  return externalSong(
    externalSongId(key, time, rand),
    time,
    { title, lyrics, instrumental: false, audio, ...(durationSec && { durationSec }) },
    coverFor(key),
  );
}
