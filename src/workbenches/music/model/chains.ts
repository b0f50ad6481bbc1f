import { solidCharacterCount } from '@/common/characters';
import { needsLyrics } from './engines';
import type {
  CreateSongInput,
  MusicStepName,
  PreparationStepName,
  RemixEngine,
  RemixOptions,
  RemixSongInput,
} from './musicWork';
import { normalizeRemix, remixEngine } from './remixRules';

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

/** The step that must come before a remix can be ordered; none for a cover that keeps its words. */
function preparationOf(
  { mode, keepLyrics, keepVoice }: RemixOptions,
  instrumental: boolean,
): PreparationStepName | undefined {
  if (keepVoice) return 'upload-vocal';
  if (mode === 'free') return instrumental ? 'upload-instrumental' : 'upload-reference';
  return instrumental || keepLyrics ? undefined : 'cover-preprocess';
}

interface RemixPlan {
  /** As they hold for the reference. */
  options: RemixOptions;
  engine: RemixEngine;
  /** The words that will be sung, as far as somebody has written them. */
  lyrics: string;
  /** In order. */
  steps: MusicStepName[];
}

/** What a remix comes to. */
export function planRemix({
  source,
  ...wish
}: RemixOptions & Pick<RemixSongInput, 'lyrics' | 'source'>): RemixPlan {
  const { instrumental } = source;
  const options = normalizeRemix(wish, instrumental);
  const lyrics = instrumental ? '' : options.keepLyrics ? source.lyrics : wish.lyrics;
  const preparation = preparationOf(options, instrumental);
  const writesLyrics =
    preparation === 'cover-preprocess'
      ? solidCharacterCount(lyrics) < shortestCoverLyrics
      : preparation && !instrumental && !lyrics.trim();
  const changesTempo = options.tempo !== 'orig' && typeof source.bpm === 'number';
  return {
    options,
    engine: remixEngine(options),
    lyrics,
    steps: [
      ...(writesLyrics ? (['write-lyrics'] as const) : []),
      ...(preparation ? [preparation] : []),
      'generate',
      ...(changesTempo ? (['stretch'] as const) : []),
    ],
  };
}
