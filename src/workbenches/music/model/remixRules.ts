import type {
  MusicWork,
  PreparationStepName,
  RemixEngine,
  RemixMode,
  RemixOptions,
  RemixSongInput,
} from './musicWork';

export interface RemixModeInfo {
  id: RemixMode;
  name: string;
  description: string;
}

export const remixModes: readonly RemixModeInfo[] = [
  { id: 'melody', name: '保留旋律', description: '旋律不变，重新编配' },
  { id: 'style', name: '转换曲风', description: '保留歌曲结构，换一种风格' },
  { id: 'tempo', name: '改变节奏', description: '重做节奏、律动与鼓组' },
  { id: 'free', name: '自由改编', description: '旋律与编曲都可明显变化' },
];

export const isRemixMode = (id: unknown): id is RemixMode => remixModes.some(mode => mode.id === id);

/** Without a voice there are neither words nor a singer to keep; a kept voice is sung at its own speed. */
export function normalizeRemix(options: RemixOptions, instrumental: boolean): RemixOptions {
  const keepVoice = options.keepVoice && !instrumental;
  return {
    mode: options.mode,
    keepLyrics: options.keepLyrics && !instrumental,
    keepVoice,
    tempo: keepVoice ? 'orig' : options.tempo,
  };
}

interface RemixTraits extends Pick<RemixOptions, 'mode' | 'keepVoice'> {
  instrumental: boolean;
}

export const remixEngine = ({ mode, keepVoice, instrumental }: RemixTraits): RemixEngine =>
  mode === 'free' || (keepVoice && !instrumental) ? 'mureka-v9' : 'minimax-cover';

/** The step that must come before the song can be ordered; none for a cover that keeps its words. */
export function remixPreparation(
  traits: RemixTraits & Pick<RemixOptions, 'keepLyrics'>,
): PreparationStepName | undefined {
  const { keepLyrics, keepVoice, instrumental } = traits;
  if (keepVoice && !instrumental) return 'upload-vocal';
  if (remixEngine(traits) === 'mureka-v9') return instrumental ? 'upload-instrumental' : 'upload-reference';
  return instrumental || keepLyrics ? undefined : 'cover-preprocess';
}

/** The lyrics that will be sung. */
export function remixLyrics(
  input: Pick<RemixSongInput, 'keepLyrics' | 'lyrics'> & {
    source: Pick<MusicWork, 'lyrics' | 'instrumental'>;
  },
): string {
  if (input.source.instrumental) return '';
  return input.keepLyrics ? input.source.lyrics : input.lyrics;
}
