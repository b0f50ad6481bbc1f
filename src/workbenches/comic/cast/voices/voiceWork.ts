import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { addComicLogs, createComicLog } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import { withVersion } from '../../project/versions';
import type { ComicLogEntry, ComicPage, ComicSound, ComicVersion, ComicVoiceTask } from '../../records';
import { voiceLinesOf } from '../voiceSegments';

/** A mark of the page that a voice-over is made for: it changes with the page's words, and with its sound. */
export const voiceInputsOf = (page: ComicPage): string =>
  JSON.stringify([voiceLinesOf(page), page.voiceoverAudio ?? '']);

/** Why a page no longer takes the sound that was made for it. */
export function whyRefused(page: ComicPage | undefined, inputs: string | undefined): string | undefined {
  if (!page) return '页面已删除，配音结果未写回项目';
  return voiceInputsOf(page) === inputs ? undefined : '页面内容或已有配音已更新，旧配音结果未写回项目';
}

export interface VoiceOutcome {
  pageId?: string;
  pageNo?: number;
  /** The `voiceInputsOf` the page when the sound was ordered. */
  inputs?: string;
  audio?: string;
  /** The `spokenAs` of the words and voices in the sound. */
  voicedAs?: string;
  tasks?: ComicVoiceTask[];
  logs?: ComicLogEntry[];
}

/** The page with another sound. The one that gives way joins its history. */
export function withSound(
  page: ComicPage,
  { audio, voicedAs }: Pick<ComicSound, 'audio' | 'voicedAs'>,
  source: string,
  restored?: ComicVersion,
): ComicPage {
  const { voiceoverAudio: before = '', voicedAs: words } = page;
  const replaced = before !== '' && before !== audio && { audio: before, voicedAs: words };
  const voiceHistory = withVersion(page.voiceHistory, source, replaced, restored);
  return withoutUndefined({ ...page, voiceoverAudio: audio, voicedAs, voiceHistory });
}

function withOutcome(page: ComicPage, { audio, voicedAs, tasks = page.voiceTasks }: VoiceOutcome): ComicPage {
  if (audio) return withSound({ ...page, voiceTasks: undefined }, { audio, voicedAs }, '生成');
  if (tasks === page.voiceTasks) return page;
  return withoutUndefined({ ...page, voiceTasks: tasks?.length ? tasks : undefined });
}

/** Speaks pages. A page's status tells of its picture only, and stays. */
export const voiceWork = comicWork<VoiceOutcome>({
  name: 'comic.voice',
  merge({ pages, logs }, outcome) {
    const { pageId, pageNo, audio, inputs } = outcome;
    const refusal =
      audio &&
      whyRefused(
        pages.find(({ id }) => id === pageId),
        inputs,
      );
    if (refusal) {
      const entry = createComicLog('error', `配音：第 ${pageNo} 页生成失败：${refusal}`, pageNo);
      return { logs: addComicLogs(logs, [entry]) };
    }
    return {
      pages: mapList(pages, page => (page.id === pageId ? withOutcome(page, outcome) : page)),
      logs: addComicLogs(logs, outcome.logs),
    };
  },
});
