import { errorMessage } from '@/common/errors';
import { settleNodeTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { telemetryErrorFields } from '../results/errors';
import type { DispatchDeps, SpecialPriceRoute } from './dispatchContract';
import { generationProgress } from './generationProgress';
import { isValidTime, loadingBudgetFor } from './loadingState';
import { type LowCostOutcome, lowCostWaitMs } from './lowCostFallback';
import { resolveActualResultId } from './resultIds';
import type { RunTelemetry } from './runTelemetry';

interface SwitchingRun extends Pick<DispatchDeps, 'getNodeData' | 'updateNodeData'> {
  resultId: string;
  telemetry: RunTelemetry;
}

/** Tells the node, its loading view and the statistics that the special-price model has taken over. */
export function noteSwitchToSpecialPrice(
  { resultId, telemetry, getNodeData, updateNodeData }: SwitchingRun,
  route: SpecialPriceRoute,
  reason: string,
  outcome: LowCostOutcome,
): void {
  const nodeId = resolveActualResultId(resultId);
  const isLate = outcome.kind === 'timeout';
  generationProgress.setLabel(resultId, isLate ? '低价无结果，已转特价' : '低价失败，已转特价');
  generationProgress.setModel(resultId, undefined);

  const startedAt = getNodeData(nodeId)?.loadingStartedAt;
  const waited = isValidTime(startedAt) ? Date.now() - startedAt : lowCostWaitMs;
  updateNodeData(nodeId, {
    modelName: route.specialModelName,
    lowCostFallbackReason: reason,
    loadingBudgetMs: waited + loadingBudgetFor('IMAGE'),
  });

  settleNodeTaskTelemetry(
    resultId,
    isLate
      ? {
          status: 'timeout',
          errorCode: 'LOWCOST_FALLBACK_TIMEOUT',
          errorClass: 'TIMEOUT',
          waitedMs: lowCostWaitMs,
        }
      : { status: 'failed', ...telemetryErrorFields(outcome.error, errorMessage(outcome.error)) },
  );
  telemetry.replaceWith(route.specialApiModelId);
}
