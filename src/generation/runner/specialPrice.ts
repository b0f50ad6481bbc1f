import { errorMessage } from '@/common/errors';
import { settleNodeTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import { telemetryErrorFields } from '../results/errors';
import type { DispatchDeps, SpecialPriceRoute } from './dispatchContract';
import { generationProgress } from './generationProgress';
import { isValidTime, loadingBudgetFor } from './loadingState';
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
  error: unknown,
): void {
  const nodeId = resolveActualResultId(resultId);
  generationProgress.setLabel(resultId, '低价失败，已转特价');
  generationProgress.setModel(resultId, undefined);

  const startedAt = getNodeData(nodeId)?.loadingStartedAt;
  const waited = isValidTime(startedAt) ? Date.now() - startedAt : 0;
  updateNodeData(nodeId, {
    modelName: route.specialModelName,
    lowCostFallbackReason: reason,
    loadingBudgetMs: waited + loadingBudgetFor('IMAGE'),
  });

  settleNodeTaskTelemetry(resultId, {
    status: 'failed',
    ...telemetryErrorFields(error, errorMessage(error)),
  });
  telemetry.replaceWith(route.specialApiModelId);
}
