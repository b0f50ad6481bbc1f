import type { MusicWork, RemixSongInput } from '../../model/musicWork';
import { musicSongStore } from '../../model/songs';
import { findRemixSource } from '../../model/sources';

/** Orders a finished remix once more, as it was. Fails with the user's text when its reference is gone. */
export function buildRegenerateRemixRequest(
  { remix, prompt, style, title, lyrics, job }: MusicWork,
  textModelId: string | null,
  find: (id: string) => MusicWork | undefined = musicSongStore.get,
): RemixSongInput {
  if (!remix) throw new Error('改编记录缺少参考信息，无法再次生成');
  const source = findRemixSource(remix, find);
  if (!source) throw new Error('参考音乐已删除，无法再次生成');
  if (source.status !== 'done' || !source.audio) throw new Error('参考音乐不可用，无法再次生成');
  const { mode, keepLyrics, keepVoice, tempo } = remix;
  return {
    source: keepLyrics ? { ...source, lyrics } : source,
    mode,
    keepLyrics,
    keepVoice,
    tempo,
    prompt,
    style,
    title,
    lyrics,
    textModelId: textModelId ?? job?.textModelId ?? null,
  };
}
