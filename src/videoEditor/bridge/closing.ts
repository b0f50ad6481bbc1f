import { TimeoutError, withTimeout } from '@/common/async';
import type { CloseDecision } from '@/common/cutBridge/methods';
import { createLog } from '@/common/log';
import type { WorkbenchBridge } from './bridgeClient';

const log = createLog('lumaro');

type Flush = () => Promise<unknown>;

/** Whether all was stored in time. A flush that outlives its budget goes on. */
export async function flushWithBudget(flush: Flush, budgetMs: number): Promise<boolean> {
  try {
    await withTimeout(flush(), budgetMs, `关闭前刷盘超过 ${budgetMs}ms，放弃并继续关闭`);
    return true;
  } catch (error) {
    if (error instanceof TimeoutError) log.warn(error);
    else log.warn('关闭前刷盘失败', error);
    return false;
  }
}

interface CloseRequest {
  bridge: Pick<WorkbenchBridge, 'call'>;
  requestId: number;
  decision: CloseDecision;
  flush: Flush;
  budgetMs: number;
}

export async function answerCloseRequest({
  bridge,
  requestId,
  decision,
  flush,
  budgetMs,
}: CloseRequest): Promise<void> {
  const isAtRisk = !(await flushWithBudget(flush, budgetMs)) && decision.confirmed;
  // A studio that doesn't hear the answer asks the user.
  await bridge
    .call('workbench.close', { requestId, ...decision, ...(isAtRisk && { saved: false }) })
    .catch(() => {});
}
