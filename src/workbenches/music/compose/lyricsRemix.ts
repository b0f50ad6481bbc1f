import { planRemix, shortestCoverLyrics } from '../model/chains';
import { lyricsLength, lyricsLimit, referenceProblem } from '../model/engines';
import { isPlayable, type MusicWork, type RemixSongInput } from '../model/musicWork';

/** A remix that keeps the melody and sings other words. */
export const lyricsRemix = (song: MusicWork, lyrics: string): Omit<RemixSongInput, 'textModelId'> => ({
  mode: 'melody',
  keepLyrics: false,
  keepVoice: false,
  tempo: 'orig',
  source: song,
  prompt: song.prompt,
  style: song.style,
  title: '',
  lyrics: lyrics.trim(),
});

export const longestNewLyrics = lyricsLimit('minimax-cover');

/** Why the song can't be sung with these words. */
export function lyricsObstacle(song: MusicWork, lyrics: string): string | undefined {
  if (song.instrumental) return '本曲为纯音乐，无法按新歌词演唱，仅可保存歌词文本。';
  if (!isPlayable(song)) return '作品尚未完成，暂不能按新歌词改编。';
  const wish = lyricsRemix(song, lyrics);
  const { engine, steps } = planRemix(wish);
  if (steps.includes('write-lyrics')) return `按新歌词改编需要至少 ${shortestCoverLyrics} 字歌词。`;
  if (lyricsLength(wish.lyrics) > longestNewLyrics)
    return `按新歌词改编的歌词不能超过 ${longestNewLyrics} 字。`;
  const isWrongLength = referenceProblem(engine, song) !== undefined;
  return isWrongLength ? '只能改编 6 秒至 6 分钟的歌曲：请用「改编此曲」截取一段，再填写新歌词。' : undefined;
}
