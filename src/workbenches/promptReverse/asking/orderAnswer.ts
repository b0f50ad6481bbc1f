import { untilAborted } from '@/common/async';
import { sha256OfText } from '@/common/contentHash';
import { errorMessage } from '@/common/errors';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { mayBeCharged } from '@/models/transport/failure';
import type { OrderKind, OrderPayment } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import type { Fields, ModelAnswer } from '../records';
import { type AnalysisDeps, type AnalysisQuestion, requestAnalysisJson } from './requestAnalysisJson';
import { cancelledText, checkCancelled, PromptReverseError } from './reverseError';

/** The part of the book of orders that pays for a run's questions. */
export type Orders = Pick<OrderRun, 'order'>;

/** The request's answer is the result itself: there is no task to fetch it from later. */
export const answerOrder: OrderKind<never, ModelAnswer> = { name: 'promptReverse.answer' };

/**
 * Asks a paid question only once: the same question gets the answer that was kept. An answer that arrives after its run
 * was stopped is kept for the next run.
 */
export async function orderAnswer(
  orders: Orders,
  wish: string,
  signal: AbortSignal,
  ask: (payment: OrderPayment<never>) => Promise<ModelAnswer>,
): Promise<ModelAnswer> {
  let failure: unknown;
  const send = (payment: OrderPayment<never>) =>
    ask(payment).catch(error => {
      failure = error;
      const message = errorMessage(error);
      // A refused request and a useless answer both end the order, so that the next attempt orders anew.
      throw mayBeCharged(error) ? new Error(message) : new TaskFailedError(message);
    });
  checkCancelled(signal, cancelledText);
  try {
    return await untilAborted(signal, orders.order(answerOrder, { wish, send }));
  } catch (error) {
    checkCancelled(signal, cancelledText);
    throw failure ?? new PromptReverseError('AI_REQUEST_FAILED', errorMessage(error), undefined, error);
  }
}

export interface OrderedQuestion extends Omit<AnalysisQuestion, 'order'> {
  signal: AbortSignal;
  /** Throws if an answer can't be used. Such an answer isn't kept. */
  check?(answer: Fields): void;
}

/**
 * Asks a model about the medium of the run. Questions are told apart by their words alone, since all pictures are of
 * that medium.
 */
export async function orderAnalysis(
  orders: Orders,
  { check, ...question }: OrderedQuestion,
  deps?: AnalysisDeps,
): Promise<ModelAnswer> {
  const { model, system, user, signal } = question;
  const wish = await sha256OfText([model, system, user].join('\n'));
  return orderAnswer(orders, wish, signal, async ({ order, apiKey, apiEndpoint }) => {
    const answer = await requestAnalysisJson({ ...question, order }, { apiKey, apiEndpoint, ...deps });
    check?.(structuredClone(answer.json));
    return answer;
  });
}
