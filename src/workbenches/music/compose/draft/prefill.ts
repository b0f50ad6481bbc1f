import { firstCharacters } from '@/common/characters';
import { isCreateEngine } from '../../model/engines';
import { songTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { draftLimits, type SongDraft } from './songDraft';

const remixMark = '（改编版）';

/** A remix of a remix says so once. */
export function remixTitle(source: Pick<MusicWork, 'title'>): string {
  const title = songTitle(source);
  const plain = title.endsWith(remixMark) ? title.slice(0, -remixMark.length) : title;
  return firstCharacters(plain, draftLimits.title - remixMark.length) + remixMark;
}

/** The draft for a remix of a song of the library. */
export const draftFromSource = (source: MusicWork): Partial<SongDraft> => ({
  prompt: source.prompt,
  style: source.style,
  lyrics: source.lyrics,
  title: remixTitle(source),
});

/** All that a song was ordered with. */
export function draftFromRecord(record: MusicWork): Partial<SongDraft> {
  const { kind, status, prompt, style, lyrics, title, instrumental, engine, remix } = record;
  return {
    prompt,
    style,
    lyrics,
    // A song that is being made has a title that nobody chose.
    title: status === 'generating' ? '' : title,
    ...(kind === 'create' && { instrumental, ...(isCreateEngine(engine) && { model: engine }) }),
    ...(remix && { mode: remix.mode, keepLyrics: remix.keepLyrics, tempo: remix.tempo }),
  };
}

/** The name of the reference, model or voice that a song was made with, if that can't be had any more. */
export function missingPart(record: MusicWork, source: MusicWork | undefined): string | undefined {
  const { kind, engine, remix, voiceRef } = record;
  if (kind === 'remix') return remix && !source ? remix.sourceTitle : undefined;
  if (!isCreateEngine(engine)) return engine;
  return voiceRef ? voiceRef.name || '参考音色' : undefined;
}
