import { solidCharacterCount } from '@/common/characters';
import { needsLyrics } from './engines';
import type { CreateSongInput, MusicStepName, RemixSongInput } from './musicWork';
import { normalizeRemix, remixLyrics, remixPreparation } from './remixRules';

/** A cover takes no shorter text. */
export const shortestCoverLyrics = 10;

/** Whether a text model has to write the words of a new song. */
export const needsWrittenLyrics = ({
  model,
  instrumental,
  lyrics,
}: Pick<CreateSongInput, 'model' | 'instrumental' | 'lyrics'>): boolean =>
  !instrumental && !lyrics.trim() && needsLyrics(model);

/** The steps of a new song, in order. */
export function planCreate(
  input: Pick<CreateSongInput, 'model' | 'instrumental' | 'lyrics' | 'title' | 'voiceRef'>,
): MusicStepName[] {
  return [
    ...(input.voiceRef ? (['upload-vocal'] as const) : []),
    ...(needsWrittenLyrics(input) ? (['write-lyrics'] as const) : []),
    ...(input.title.trim() ? [] : (['name-title'] as const)),
    'generate',
  ];
}

/** The steps of a remix, in order. */
export function planRemix(
  input: Pick<RemixSongInput, 'mode' | 'keepLyrics' | 'keepVoice' | 'tempo' | 'lyrics' | 'source'>,
): MusicStepName[] {
  const { source } = input;
  const options = normalizeRemix(input, source.instrumental);
  const lyrics = remixLyrics({ ...options, lyrics: input.lyrics, source });
  const preparation = remixPreparation({ ...options, instrumental: source.instrumental });
  const writesLyrics =
    preparation === 'cover-preprocess'
      ? solidCharacterCount(lyrics) < shortestCoverLyrics
      : (preparation === 'upload-vocal' || preparation === 'upload-reference') && !lyrics.trim();
  const changesTempo = !options.keepVoice && options.tempo !== 'orig' && typeof source.bpm === 'number';
  return [
    ...(writesLyrics ? (['write-lyrics'] as const) : []),
    ...(preparation ? [preparation] : []),
    'generate',
    ...(changesTempo ? (['stretch'] as const) : []),
  ];
}
