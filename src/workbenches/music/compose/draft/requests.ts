import { needsWrittenLyrics, planRemix, shortestCoverLyrics } from '../../model/chains';
import { lyricsLength, lyricsLimit, referenceProblem } from '../../model/engines';
import type { CreateSongInput, MusicWork, RemixSongInput } from '../../model/musicWork';
import type { RemixView } from './remixView';
import type { FormPage, SongDraft } from './songDraft';

export interface FieldErrors {
  desc?: string;
  lyrics?: string;
  ref?: string;
}

export const createWish = (draft: SongDraft): Omit<CreateSongInput, 'textModelId'> => {
  const { model, prompt, style, title, lyrics, instrumental, voiceRef } = draft;
  return { model, prompt, style, title, lyrics, instrumental, voiceRef };
};

/** The options come from the view: a tempo that can't be given isn't asked for. */
export const remixWish = (
  { prompt, style, title, lyrics }: SongDraft,
  { mode, keepLyrics, keepVoice, tempo }: RemixView,
): Omit<RemixSongInput, 'textModelId' | 'source'> => ({
  mode,
  keepLyrics,
  keepVoice,
  tempo,
  prompt,
  style,
  title,
  lyrics,
});

interface Run {
  page: FormPage;
  draft: SongDraft;
  view: RemixView;
  source: MusicWork | undefined;
  textModelId: string | null;
}

type RemixFacts = Pick<Run, 'draft' | 'view' | 'source'>;

const isRemixWritten = ({ draft, view, source }: RemixFacts) =>
  source !== undefined && planRemix({ ...remixWish(draft, view), source }).steps.includes('write-lyrics');

/** Mureka goes by the song alone: only new words may need a description. */
export const needsDescription = (run: RemixFacts): boolean =>
  run.view.engine !== 'mureka-v9' || (!run.view.keepLyrics && isRemixWritten(run));

function lyricsProblem(run: Run): string | undefined {
  const { page, draft, view, source, textModelId } = run;
  const isRemix = page === 'remix';
  const isWritten = isRemix ? isRemixWritten(run) : needsWrittenLyrics(draft);
  const isSung = isRemix ? !view.inst && !view.keepLyrics : !draft.instrumental;
  const limit = lyricsLimit(isRemix ? view.engine : draft.model);
  if (isSung && lyricsLength(draft.lyrics.trim()) > limit) return `歌词超出 ${limit} 字上限`;
  if (!isWritten) return undefined;
  // Only an empty field leaves the words to a text model.
  if (isSung && draft.lyrics.trim()) return `按新歌词改编需要至少 ${shortestCoverLyrics} 字歌词`;
  if (isRemix && view.keepLyrics && !source?.lyrics.trim())
    return '参考音乐没有歌词记录，请在歌词框中填写歌词';
  return textModelId ? undefined : '没有可用的文本模型，请先填写歌词';
}

/** The problems that keep the draft from being ordered, by field. */
export function findErrors(run: Run): FieldErrors {
  const { page, draft, view, source } = run;
  const isRemix = page === 'remix';
  const lyrics = lyricsProblem(run);
  const ref = source ? referenceProblem(view.engine, source) : '请选择一首参考音乐';
  return {
    ...(isRemix && ref && { ref }),
    ...(!draft.prompt.trim() && (!isRemix || needsDescription(run)) && { desc: '请填写音乐描述' }),
    ...(lyrics && { lyrics }),
  };
}
