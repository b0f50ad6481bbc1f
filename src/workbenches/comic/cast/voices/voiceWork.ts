import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { addComicLogs, appendComicLog, findPage } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import { withVersion } from '../../project/versions';
import type { ComicLogEntry, ComicPage, ComicSound, ComicVersion, ComicVoiceTask } from '../../records';

export interface VoiceOutcome {
  pageId?: string;
  pageNo?: number;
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
  restored?: ComicVersion,
): ComicPage {
  const { voiceoverAudio: before = '', voicedAs: words } = page;
  const replaced = before !== '' && before !== audio && { audio: before, voicedAs: words };
  const voiceHistory = withVersion(page.voiceHistory, replaced, restored);
  return withoutUndefined({ ...page, voiceoverAudio: audio, voicedAs, voiceHistory });
}

function withOutcome(page: ComicPage, { audio, voicedAs, tasks = page.voiceTasks }: VoiceOutcome): ComicPage {
  if (audio) return withSound({ ...page, voiceTasks: undefined }, { audio, voicedAs });
  if (tasks === page.voiceTasks) return page;
  return withoutUndefined({ ...page, voiceTasks: tasks?.length ? tasks : undefined });
}

/**
 * Speaks pages. One whose words have changed meanwhile takes its sound all the same, which then counts as outdated. A page's
 * status tells of its picture only, and stays.
 */
export const voiceWork = comicWork<VoiceOutcome>({
  name: 'comic.voice',
  merge({ pages, logs }, outcome) {
    const { pageId, pageNo, audio } = outcome;
    if (audio && !findPage({ pages }, pageId ?? '')) {
      const text = `配音：第 ${pageNo} 页生成失败：页面已删除，配音结果未写回项目`;
      return { logs: appendComicLog(logs, 'error', text, pageNo) };
    }
    return {
      pages: mapList(pages, page => (page.id === pageId ? withOutcome(page, outcome) : page)),
      logs: addComicLogs(logs, outcome.logs),
    };
  },
});
