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

/** With what a run pays for its questions. */
export type Orders = Pick<OrderRun, 'order'>;

/** The answer is all that there is to have. */
export const answerOrder: OrderKind<never, ModelAnswer> = { name: 'promptReverse.answer' };

/**
 * Asks once for what is paid for: whoever asks the same again gets the answer that there is. One that comes after its run
 * was stopped waits for the next run.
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
      // Refused, or answered with what is of no use: that order is over.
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
  /** Throws at an answer that can't be used: that one isn't kept. */
  check?(answer: Fields): void;
}

/** Asks a model about the medium of the run. Its pictures are that medium's, and need not tell questions apart. */
export async function orderAnalysis(
  orders: Orders,
  { signal, check, ...question }: OrderedQuestion,
  deps?: AnalysisDeps,
): Promise<ModelAnswer> {
  const { model, system, user } = question;
  const wish = await sha256OfText([model, system, user].join('\n'));
  return orderAnswer(orders, wish, signal, async ({ order, apiKey, apiEndpoint }) => {
    const answer = await requestAnalysisJson({ ...question, order }, { apiKey, apiEndpoint, ...deps });
    check?.(structuredClone(answer.json));
    return answer;
  });
}
