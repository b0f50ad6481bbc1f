import { isCreateEngine } from '../../model/engines';
import { remixTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { type SongDraft, textFields } from './songDraft';

const textsOf = (source: MusicWork): SongDraft['ofReference'] => ({
  prompt: source.prompt,
  style: source.style,
  lyrics: source.lyrics,
  title: remixTitle(source),
});

/**
 * The draft for a remix of a song of the library. Texts that still are what that very song was ordered with are the
 * reference's from now on: the next new song begins without them. Once one has changed, they are the next song's already.
 */
export function draftFromSource(source: MusicWork, draft: SongDraft): Partial<SongDraft> {
  // What was left empty was written for the song.
  const isOrdered =
    draft.prompt === source.prompt && textFields.every(name => !draft[name] || draft[name] === source[name]);
  return {
    ...(isOrdered && { prompt: '', style: '', title: '', lyrics: '' }),
    ofReference: textsOf(source),
    keepLyrics: true,
  };
}

/**
 * The draft for another reference: its texts take the place of those that came from the one before. Words that were
 * written before there was any are meant for this one.
 */
export function draftForReference(
  source: MusicWork,
  { ofReference, keepLyrics }: SongDraft,
  isFirst: boolean,
): Partial<SongDraft> {
  const texts = Object.entries(textsOf(source)).filter(([name]) => name in ofReference);
  return { ofReference: Object.fromEntries(texts), keepLyrics: keepLyrics || !isFirst };
}

/** All that a song was ordered with. What a remix has from its reference stays the reference's. */
export function draftFromRecord(record: MusicWork, source?: MusicWork): Partial<SongDraft> {
  const { kind, status, prompt, style, lyrics, title, instrumental, engine, remix } = record;
  // A song that is being made has a title that nobody chose.
  const texts = { prompt, style, lyrics, title: status === 'generating' ? '' : title };
  const lent = source ? textsOf(source) : {};
  const isLent = (name: keyof typeof texts) => texts[name] === lent[name];
  const pick = (names: readonly (keyof typeof texts)[]) =>
    Object.fromEntries(names.map(name => [name, texts[name]]));
  return {
    ...pick(textFields.filter(name => !isLent(name))),
    ...(remix && { ofReference: pick(textFields.filter(isLent)) }),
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
