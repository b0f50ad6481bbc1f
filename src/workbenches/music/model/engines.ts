import { characterCount, firstCharacters } from '@/common/characters';
import type { CreateEngine, MusicWork, RemixEngine, SongEngine } from './musicWork';

/** The gateway's names of the models. Prices are looked up by the same names. */
export const musicModels = {
  minimaxSong: 'minimax-music-2.6',
  minimaxInstrumental: 'minimax-music-2.6-instrumental',
  minimaxCover: 'minimax-music-cover',
  minimaxCoverPreprocess: 'minimax-music-cover-preprocess',
  sunoCustom: 'suno-v5-custom',
  sunoSingle: 'suno-v5-single',
  murekaSong: 'mureka-v9-song',
  murekaInstrumental: 'mureka-v9-instrumental',
  murekaUpload: 'mureka-upload',
  stems: 'mureka-stem',
} as const;

interface EngineFacts {
  name: string;
  /** For places with little room. */
  shortName: string;
  /** In characters, as people count them. */
  lyricsLimit: number;
  /** Whether the model sings only lyrics that it is given. */
  needsLyrics: boolean;
}

const engines: Record<SongEngine, EngineFacts> = {
  'minimax-2.6': { name: 'MiniMax Music 2.6', shortName: 'MiniMax', lyricsLimit: 3500, needsLyrics: true },
  'mureka-v9': { name: 'Mureka V9', shortName: 'Mureka', lyricsLimit: 3000, needsLyrics: true },
  'suno-v5': { name: 'Suno V5', shortName: 'Suno', lyricsLimit: 5000, needsLyrics: false },
  'minimax-cover': { name: 'MiniMax 翻唱', shortName: 'MiniMax', lyricsLimit: 1000, needsLyrics: false },
};

/** The longest descriptions, in characters too. */
export const promptLimits: Record<SongEngine, number> = {
  'minimax-2.6': 2000,
  'mureka-v9': 2000,
  'suno-v5': 400,
  'minimax-cover': 300,
};

export const createEngines: readonly CreateEngine[] = ['minimax-2.6', 'mureka-v9', 'suno-v5'];

export const isCreateEngine = (id: unknown): id is CreateEngine => createEngines.includes(id as CreateEngine);

export const engineName = (id: SongEngine): string => engines[id]?.name ?? id;
export const engineShortName = (id: SongEngine): string => engines[id]?.shortName ?? id;
export const lyricsLimit = (id: SongEngine): number => engines[id].lyricsLimit;
export const needsLyrics = (id: SongEngine): boolean => engines[id].needsLyrics;

/** The seconds that a song may last for a model to go by it, and what tells the user so. */
export const references: Record<RemixEngine, { shortest: number; longest: number; problem: string }> = {
  'mureka-v9': { shortest: 30, longest: Infinity, problem: '参考音乐至少需要 30 秒' },
  'minimax-cover': { shortest: 6, longest: 360, problem: '请先截取 6 秒至 6 分钟' },
};

/** Why the model can't go by the song, in the user's words. A song that nobody has measured passes. */
export function referenceProblem(
  id: RemixEngine,
  { durationSec = 0 }: Pick<MusicWork, 'durationSec'>,
): string | undefined {
  const { shortest, longest, problem } = references[id];
  const seconds = Math.round(durationSec * 10) / 10;
  return seconds === 0 || (seconds >= shortest && seconds <= longest) ? undefined : problem;
}

/** The section marks of the forms, and the only ones that the models know. */
const sections: Record<string, string> = {
  前奏: 'Intro',
  主歌: 'Verse',
  预副歌: 'Pre Chorus',
  副歌: 'Chorus',
  间奏: 'Interlude',
  桥段: 'Bridge',
  尾奏: 'Outro',
};

/** What the sections are called in the forms, and by the models. */
export const sectionNames: readonly string[] = Object.entries(sections).flat();

/** The lyrics as they are sent. A Chinese keyboard writes 【主歌】. */
const marked = (lyrics: string): string =>
  lyrics.replace(/[[【]\s*(\p{Script=Han}+?)\s*[A-Za-z\d一二三四五六]*\s*[\]】]/gu, (mark, name: string) =>
    sections[name] ? `[${sections[name]}]` : mark,
  );

/** How many characters the lyrics have when they are sent. */
export const lyricsLength = (lyrics: string): number => characterCount(marked(lyrics));

/** Ends with a whole line, where the text is longer than the engine takes. */
export function fitLyrics(text: string, id: SongEngine): string {
  const limit = lyricsLimit(id);
  const lyrics = marked(text);
  if (characterCount(lyrics) <= limit) return lyrics;
  const cut = firstCharacters(lyrics, limit);
  const lastLine = cut.lastIndexOf('\n');
  return lastLine > cut.length / 2 ? cut.slice(0, lastLine) : cut;
}
