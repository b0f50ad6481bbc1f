import type { SongWish } from '../../media/song';
import { fingerprint } from '../../router';
import type { TaskBook } from '../../tasks';

/** A tempo that the description names, or one that suits its words. */
function tempoOf(text: string): number {
  const named = Number(/(\d{2,3})\s*bpm/i.exec(text)?.[1]);
  if (named >= 70 && named <= 150) return named;
  if (/慢|舒缓|安静|抒情|温柔|摇篮/.test(text)) return 76;
  return /快|摇滚|电子|舞曲|欢快|热血/.test(text) ? 138 : 108;
}

/** Chinese characters, and the words of other languages. Marks such as [副歌] aren't sung. */
const syllablesOf = (lyrics: string): number =>
  lyrics.replace(/\[[^\]]*\]/g, '').match(/\p{Script=Han}|[\p{L}\p{M}']+/gu)?.length ?? 0;

const introduction = 8;
const [shortest, longest] = [30, 180];

interface SongOrder {
  description: string;
  /** The song's lyrics; nothing for a song without a voice. */
  lyrics: string | undefined;
  /** The request's body. A second order with the same body makes another song. */
  body: unknown;
  tasks: Pick<TaskBook, 'countOf'>;
}

/** A song as long as its words, one note for each syllable. */
export function songOf({ description, lyrics, body, tasks }: SongOrder): SongWish {
  const tempo = tempoOf(description);
  const beatsIn = (seconds: number) => Math.ceil((seconds * tempo) / 60);
  const wanted = introduction + syllablesOf(lyrics ?? '');
  const length = Math.min(beatsIn(longest), Math.max(beatsIn(shortest), wanted));
  const order = fingerprint(body);
  return { prompt: order, index: tasks.countOf(order), instrumental: lyrics === undefined, tempo, length };
}
