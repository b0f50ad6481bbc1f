import { create } from 'zustand';
import { refuseWithoutKey } from '@/account/keys/requireGatewayKey';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { usableTextModel } from '@/generation/panels/textModelChoice';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { humanizeErrorText } from '@/models/errors/errorText';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import type { OrderKind } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { comicToast } from '../../editor/projectEdits';
import { makingForPages } from '../../pages/queue/comicQueues';
import { activeScope, type ComicScope, noChapter, scopeComic } from '../../project/chapters';
import { createComicLog, hasGeneratedPages, readComic } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { currentComic } from '../../project/patch';
import { type ComicRunTools, comicParts, findComicRun, startComicRun, wishOf } from '../../project/runs';
import type { ComicChapter, ComicLogEntry, ComicPlace } from '../../records';
import { comicPromptSet } from '../promptSet';
import { type PlanReply, planPhases, requestComicPlan } from './askForPlan';
import { ComicPlanParseError, type ParsedPlan } from './parsePlanReply';
import { planRequestOf } from './planQuestion';
import { type PlanOutcome, planWork } from './planWork';

/** Longer stories need more than about a dozen pages, of which models forget the last ones. */
const longStoryLength = 6000;

/** Why a comic's last plan has failed, by its node. */
export const usePlanErrors = create<Record<string, string | undefined>>(() => ({}));

const setError = (nodeId: string, error?: string) => usePlanErrors.setState({ [nodeId]: error });

/** Tells the user what he has to do before a plan can be made. */
function whyNoPlan(nodeId: string, scope: ComicScope, story: string): string | undefined {
  if (scope === noChapter) return '请先添加并选择一个章节';
  const isLong = currentComic(nodeId).meta.workMode === 'long';
  if (!story.trim()) return isLong ? '请先填写当前章节正文' : '故事内容为空，先粘贴或提取文案';
  const making = makingForPages(nodeId, scope);
  return making && `本章正在${making}，完成或停止排队后再生成方案`;
}

const mayReplacePages = () =>
  confirmDialog({
    title: '重新生成方案',
    message: '重新生成方案会替换现有页面和成图，继续？',
    confirmLabel: '继续',
  });

const mayBeLong = (length: number) =>
  confirmDialog({
    title: '文案较长',
    message: `当前文案 ${length} 字，已超过建议的 ${longStoryLength} 字。文案过长时方案可能生成不完整，建议切换长篇模式分章生成，或改用自定义页数。仍要继续？`,
    confirmLabel: '继续生成',
    danger: false,
  });

/** The question before couldn't tell that the answer would break off: it may hold fewer pages than are drawn. */
const mayReplaceDrawn = (chapter: ComicChapter | undefined, shortcoming: string) =>
  confirmDialog({
    title: '方案不完整',
    message: `${chapter ? `「${chapter.title}」` : ''}${shortcoming}。采用它会替换现有页面和成图，继续？`,
    confirmLabel: '采用',
    cancelLabel: '保留现有页面',
  });

/**
 * The button's action: plans the edited chapter or story. Asks first where pages would be replaced or the story is
 * long.
 */
export async function runPlan(nodeId: string): Promise<void> {
  const comic = currentComic(nodeId);
  const scope = activeScope(comic);
  if (findComicRun(nodeId, comicParts.plan(scope)) || isCanvasReadonly()) return;
  const refusal = refuseWithoutKey();
  if (refusal) return toast.failure('方案生成失败', refusal);
  const view = scopeComic(comic, scope);
  const story = view.meta.sourceText ?? '';
  const held = whyNoPlan(nodeId, scope, story);
  if (held) return comicToast(held);
  // Asks also about pages without a picture: the user may have edited their texts or had them spoken.
  if (view.pages.length > 0 && !(await mayReplacePages())) return;
  if (story.length > longStoryLength && !(await mayBeLong(story.length))) return;
  startPlan({ projectId: currentProject()?.id ?? '', nodeId }, scope);
}

/** Explains to the user how a plan falls short of what was asked for. */
function shortcomingOf(count: number, wanted: number, missing: ParsedPlan['missing']) {
  if (missing === 'pages') {
    const text = `方案不完整：AI 的回复被截断，只得到前 ${count} 页`;
    return { log: text, toast: text };
  }
  if (missing === 'prompts') {
    const text = `方案不完整：AI 的回复被截断，${count} 页分镜齐全，部分页缺少单独的生图提示词`;
    return { log: text, toast: text };
  }
  if (wanted === 0 || wanted === count) return undefined;
  return {
    log: `页数与设定不符：要求 ${wanted} 页，AI 实际产出 ${count} 页，可重新生成方案重试。`,
    toast: `方案已生成：AI 实际产出 ${count} 页（要求 ${wanted} 页），可重新生成重试`,
  };
}

function failureLogs(failure: unknown): ComicLogEntry[] {
  const logs = [createComicLog('error', `方案生成失败：${maskErrorText(failure)}`)];
  const { cause } = failure instanceof Error ? failure : {};
  if (cause instanceof ComicPlanParseError && cause.rawSnippet) {
    logs.push(createComicLog('error', `方案解析失败原始回复片段（供排查）：${cause.rawSnippet}`));
  }
  return logs;
}

/** The request's answer is the plan itself: there is no task to fetch it from later. */
const planOrder: OrderKind<never, PlanReply> = { name: 'comic.plan' };

/** Plans a chapter, or the short story. The work goes on when the workbench or the project closes. */
export function startPlan(
  { projectId, nodeId }: ComicPlace,
  scope: ComicScope,
  { isResumed = false } = {},
): void {
  setError(nodeId);
  const comic = currentComic(nodeId);
  const chapter = comic.meta.chapters.find(({ id }) => id === scope);
  const request = planRequestOf(scopeComic(comic, scope), comicPromptSet(comic));
  const modelId = usableTextModel(getCurrentTextModelCatalog(), comic.settings.textModelId);
  const place = { projectId, nodeId, part: comicParts.plan(scope) };

  async function run({ land, signal, whenPresent, showProgress, pay }: ComicRunTools<PlanOutcome>) {
    const showPhase = (phase: number) => showProgress(phase, planPhases.length, planPhases[phase]?.label);
    const ask = (orders: OrderRun) =>
      isResumed
        ? orders.collect(planOrder)
        : orders.order(planOrder, {
            wish: wishOf([request, modelId]),
            send: ({ order }) => requestComicPlan(request, { modelId, order, signal, onPhase: showPhase }),
          });
    try {
      await land({ scope, status: 'generating' });
      showPhase(0);
      const shortcoming = await pay(async orders => {
        const { plan, missing } = await ask(orders);
        const count = plan.pages.length;
        const found = shortcomingOf(count, request.pageCount, missing);
        const isDrawn = async () => hasGeneratedPages(scopeComic(readComic(await whenPresent()), scope));
        if (missing && found && (await isDrawn()) && !(await mayReplaceDrawn(chapter, found.log))) {
          const text = '不完整的方案没有采用，现有页面保持不变';
          await land({ scope, status: 'done', logs: [createComicLog('warn', `${text}。`)] });
          return { toast: text };
        }
        await land({
          scope,
          status: 'done',
          plan,
          logs: [
            createComicLog('success', `漫画方案生成成功（${count} 页）`),
            ...(found ? [createComicLog('warn', found.log)] : []),
          ],
        });
        return found;
      });
      if (leftOriginProject(projectId)) return;
      if (shortcoming) toast.warning(shortcoming.toast, 6000);
      else comicToast('方案已生成');
    } catch (failure) {
      if (signal.aborted) {
        const logs = [createComicLog('warn', '方案生成已停止，现有页面保持不变。')];
        return land({ scope, status: chapter?.status ?? 'draft', logs });
      }
      // The message names its chapter: the user may look at another one by now.
      const why = humanizeErrorText(failure);
      setError(nodeId, chapter ? `「${chapter.title}」${why}` : why);
      await land({ scope, status: 'error', logs: failureLogs(failure) });
    }
  }
  startComicRun(planWork, place, run, { isResumed });
}
