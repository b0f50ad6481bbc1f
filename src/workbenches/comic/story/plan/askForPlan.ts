import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { errorMessage } from '@/common/errors';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { streamTextCompletion } from '@/models/text/streamTextCompletion';
import type { PaidOrder } from '@/models/transport/paidOrder';
import { planToComicPages } from './comicPlan';
import { type ParsedPlan, parsePlanReply } from './parsePlanReply';
import type { ComicPlan } from './planAssets';
import { type ComicPlanRequest, composePlanQuestion } from './planQuestion';

/** Enough for about a dozen pages. Many models refuse a larger number. */
const mostTokens = 8192;

/** The phases of a plan, each known by the key of the answer that has begun. */
export const planPhases = [
  { begins: '', label: '云端生成故事大纲…' },
  { begins: '"characters"', label: '生成角色设定…' },
  { begins: '"storyboard"', label: '生成分镜脚本…' },
  { begins: '"pagePrompts"', label: '拼装逐页生图提示词…' },
];

interface Options {
  modelId: string | undefined;
  order: PaidOrder;
  signal: AbortSignal;
  onPhase(phase: number): void;
}

/**
 * The model's whole reply. It is streamed, since proxies cut a connection that stays silent for minutes. If the
 * connection breaks, the part received is paid for and may hold pages, so it is answered.
 */
function streamReply(
  request: ComicPlanRequest,
  { modelId, order, signal, onPhase }: Options,
): Promise<string> {
  const { system, user } = composePlanQuestion(request);
  const options = {
    apiKey: getParloApiKey() ?? '',
    apiEndpoint: getParloEndpoint(),
    model: modelId,
    order,
    featureKey: 'studio.comic',
    systemPrompt: system,
    temperature: 0.7,
    maxTokens: mostTokens,
  };
  return new Promise((resolve, reject) => {
    let reply = '';
    let phase = 0;
    void streamTextCompletion(
      [{ role: 'user', content: user }],
      options,
      signal,
      piece => {
        reply += piece;
        const next = planPhases[phase + 1];
        if (!next || !reply.slice(-piece.length - next.begins.length).includes(next.begins)) return;
        phase += 1;
        onPhase(phase);
      },
      resolve,
      error => (reply.includes('"storyboard"') ? resolve(reply) : reject(error)),
    );
  });
}

export interface PlanReply {
  plan: ComicPlan;
  missing: ParsedPlan['missing'];
}

/** Asks the text model, once, to turn a story into pages. */
export async function requestComicPlan(request: ComicPlanRequest, options: Options): Promise<PlanReply> {
  if (!request.sourceText.trim()) throw new Error('故事内容为空，请先粘贴或提取文案');
  const reply = await streamReply(request, options).finally(announceBalanceChange);
  options.signal.throwIfAborted();
  try {
    const { plan, missing } = parsePlanReply(reply);
    return { plan: planToComicPages(plan), missing };
  } catch (cause) {
    // The model has answered, if uselessly: there is no order left to ask about.
    throw new TaskFailedError(errorMessage(cause), { cause });
  }
}
