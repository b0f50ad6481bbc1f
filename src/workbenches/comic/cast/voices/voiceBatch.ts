import { createStore, useStore } from 'zustand';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { wait } from '@/common/async';
import { currentProject } from '@/projects/open/openProject';
import { comicToast } from '../../editor/projectEdits';
import { mayLeaveEdits } from '../../pages/unsavedEdits';
import { activeScope, scopeComic } from '../../project/chapters';
import { appendComicLog, createComicLog, findPage, inPageOrder, readComic } from '../../project/comicProject';
import { currentComic, patchComic } from '../../project/patch';
import { comicParts, doubtfulParts, startComicRun, whyPlanHolds } from '../../project/runs';
import type { ComicLogLevel, ComicPage, ComicPlace, ComicProject } from '../../records';
import { spokenAs, voiceLinesOf } from '../voiceSegments';
import { normalizeVoiceover } from './voiceModels';
import { voicePage } from './voicePage';
import { voiceWork } from './voiceWork';

export interface VoiceBatch {
  pageIds: readonly string[];
  /** Pages that are done, or have failed. */
  finished: number;
  isSpeaking: boolean;
  isStopping: boolean;
}

const mostPages = 120;
/** The pause between two pages: the speech service limits the requests of a minute. */
const pauseMs = 2000;

/** The batches that run, by project and node. */
const batches = createStore<Readonly<Record<string, VoiceBatch>>>(() => ({}));

const batchKey = ({ projectId, nodeId }: ComicPlace) => `${projectId}/${nodeId}`;
const placeOf = (nodeId: string): ComicPlace => ({ projectId: currentProject()?.id ?? '', nodeId });

export const useVoiceBatch = (nodeId: string): VoiceBatch | undefined =>
  useStore(batches, state => state[batchKey(placeOf(nodeId))]);

/** All pages of the running batch, also in the pause between two of them. */
export const pagesInVoiceBatch = (nodeId: string): readonly string[] =>
  batches.getState()[batchKey(placeOf(nodeId))]?.pageIds ?? [];

/** Whether the page's words or voices have changed since its sound was made. */
export function isVoiceOutdated(
  page: ComicPage,
  { settings: { voiceover } }: Pick<ComicProject, 'settings'>,
): boolean {
  if (!page.voiceoverAudio?.trim() || page.voicedAs === spokenAs(page, voiceover)) return false;
  const usual = normalizeVoiceover().voiceId;
  // Earlier versions have marked the usual voice by its id, where the user had looked at it.
  return !['', usual].some(called => page.voicedAs === spokenAs(page, voiceover, usual, called));
}

export const lacksVoice = (page: ComicPage, comic: Pick<ComicProject, 'settings'>): boolean =>
  !page.voiceoverAudio?.trim() || isVoiceOutdated(page, comic);

function change(key: string, fields: Partial<VoiceBatch>) {
  const batch = batches.getState()[key];
  if (batch) batches.setState({ [key]: { ...batch, ...fields } });
}

function speakPages(place: ComicPlace, pages: readonly ComicPage[]) {
  const key = batchKey(place);
  const isStopped = () => batches.getState()[key]?.isStopping ?? true;
  const run = startComicRun(
    voiceWork,
    { ...place, part: comicParts.voices },
    async ({ land, whenPresent }) => {
      const log = (level: ComicLogLevel, text: string, pageNo?: number) =>
        land({ logs: [createComicLog(level, text, pageNo)] });
      let done = 0;
      await log('info', `批量配音开始：共 ${pages.length} 页待生成。`);
      for (const [index, { id, pageNo }] of pages.entries()) {
        if (index > 0 && !isStopped()) await wait(pauseMs);
        // Nothing is ordered while the project is closed or read-only.
        const comic = readComic(await whenPresent());
        if (isStopped()) {
          await log(
            'warn',
            `配音：用户手动停止排队，本轮完成 ${done} 页；第 ${pageNo} 页配音尚未启动，批量配音已停止。`,
            pageNo,
          );
          break;
        }
        change(key, { isSpeaking: true });
        // The user may have had this page spoken by its own button meanwhile: it isn't paid for twice.
        const page = findPage(comic, id);
        if ((page && !lacksVoice(page, comic)) || (await voicePage(place, id))) done += 1;
        change(key, { isSpeaking: false, finished: index + 1 });
      }
      const { finished = 0, isStopping } = batches.getState()[key] ?? {};
      const failed = finished - done;
      if (isStopping) await log('warn', `批量配音已停止：成功 ${done} 页，失败 ${failed} 页。`);
      else if (failed > 0) await log('error', `批量配音结束：成功 ${done} 页，失败 ${failed} 页。`);
      else await log('success', `批量配音结束：${done} 页全部成功。`);
    },
  );
  if (!run) return;
  batches.setState({
    [key]: { pageIds: pages.map(({ id }) => id), finished: 0, isSpeaking: false, isStopping: false },
  });
  void run.ended.then(() => batches.setState(({ [key]: _ended, ...others }) => others, true));
}

/**
 * Speaks all pages whose sound is missing or outdated, one after the other. During a batch, stops it after the page
 * that is being spoken.
 */
export async function toggleVoiceBatch(nodeId: string): Promise<void> {
  const place = placeOf(nodeId);
  const key = batchKey(place);
  const say = (level: ComicLogLevel, text: string) =>
    patchComic(nodeId, ({ logs }) => ({ logs: appendComicLog(logs, level, text) }));
  const batch = batches.getState()[key];
  if (batch) {
    if (batch.isStopping) return;
    change(key, { isStopping: true });
    say('warn', '配音：已停止排队，剩余页保持待生成；正在配音的当前页会跑完并保留结果。');
    return;
  }
  if (isCanvasReadonly()) return;
  const held = whyPlanHolds(nodeId);
  if (held) return comicToast(held);
  const comic = currentComic(nodeId);
  const { pages } = scopeComic(comic, activeScope(comic));
  const open = inPageOrder(pages).filter(page => lacksVoice(page, comic));
  if (open.length === 0) return void say('info', '配音：全部页面已有音频，无需生成。');
  const doubtful = await doubtfulParts(place);
  const free = open.filter(({ id }) => !doubtful.has(comicParts.voice(id)));
  const lost = open.length - free.length;
  if (lost > 0) comicToast(`${lost} 页配音没有收到结果，可能已扣费，请在页上单独重试`);
  const next = free.slice(0, mostPages);
  if (next.length > 0 && (await mayLeaveEdits(nodeId, next, voiceLinesOf))) speakPages(place, next);
}
