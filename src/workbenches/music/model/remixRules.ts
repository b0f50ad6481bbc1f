import type { RemixEngine, RemixMode, RemixOptions } from './musicWork';

interface RemixModeInfo {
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

/** The model for options that are normalized. */
export const remixEngine = ({ mode, keepVoice }: Pick<RemixOptions, 'mode' | 'keepVoice'>): RemixEngine =>
  mode === 'free' || keepVoice ? 'mureka-v9' : 'minimax-cover';
