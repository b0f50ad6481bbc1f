import { characterCount, firstCharacters } from '@/common/characters';
import type { CreateEngine, SongEngine } from './musicWork';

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

export const createEngines: readonly CreateEngine[] = ['minimax-2.6', 'mureka-v9', 'suno-v5'];

export const isCreateEngine = (id: unknown): id is CreateEngine => createEngines.includes(id as CreateEngine);

export const engineName = (id: SongEngine): string => engines[id]?.name ?? id;
export const engineShortName = (id: SongEngine): string => engines[id]?.shortName ?? id;
export const lyricsLimit = (id: SongEngine): number => engines[id].lyricsLimit;
export const needsLyrics = (id: SongEngine): boolean => engines[id].needsLyrics;

/** Ends with a whole line, where the text is longer than the engine takes. */
export function fitLyrics(lyrics: string, id: SongEngine): string {
  const limit = lyricsLimit(id);
  if (characterCount(lyrics) <= limit) return lyrics;
  const cut = firstCharacters(lyrics, limit);
  const lastLine = cut.lastIndexOf('\n');
  return lastLine > cut.length / 2 ? cut.slice(0, lastLine) : cut;
}
