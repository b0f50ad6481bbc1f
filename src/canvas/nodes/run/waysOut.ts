import { hasNodeContent } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { regenerate } from '@/generation/launch/regenerate/regenerate';
import { featureKeyForGeneration } from '@/generation/runner/runTelemetry';
import { mayOrderAgain, wayOutOf } from '@/models/errors/waysOut';
import { type FailureCause, failureOf } from '@/models/transport/failure';
import { orderBook } from '@/orders/services';
import { trackEvent } from '@/platform/telemetry/trackEvent';
import { currentProject } from '@/projects/open/openProject';
import { useNodeRegistry } from '../registry/nodeRegistry';
import { runRecordOf } from './runFacts';

export const specialRetryOf = (nodeId: string, data: CanvasNodeData) =>
  Object.values(useNodeRegistry.getState().retries).find(special => special?.appliesTo(data, nodeId));

/** How a failed node is run again. Nothing for one without a recipe, such as a file that could not be imported. */
export function retryOf(nodeId: string, data: CanvasNodeData): (() => void) | undefined {
  const special = specialRetryOf(nodeId, data);
  if (special) return special.retry && (() => special.retry?.(nodeId, data));
  const hasRecipe = data.nodeKind === 'panorama' || (data.apiModel && data.apiModel !== 'Asset');
  return hasRecipe ? () => regenerate({ sourceNodeId: nodeId }) : undefined;
}

/**
 * Asks first where nobody knows what the failed run was charged. If the next run is for the same node, the book
 * asks by itself; but a node that has a result gets another one beside it.
 */
export async function mayRunAgain(nodeId: string, data: CanvasNodeData): Promise<boolean> {
  const place = { projectId: currentProject()?.id, id: nodeId };
  const isHeld =
    specialRetryOf(nodeId, data)?.asksItself ||
    (!hasNodeContent(data) && (await orderBook.openOrders(place).catch(() => [])).length > 0);
  return isHeld || mayOrderAgain(data.errorMessage);
}

export const canReconnect = ({
  timeoutReconnectable,
  taskId,
  generationTask,
  slotsPending,
}: CanvasNodeData) => Boolean(timeoutReconnectable && (taskId || generationTask || slotsPending));

const causeOfClass: Partial<Record<string, FailureCause>> = { QUOTA: 'money', AUTH: 'login' };

/**
 * The way out of a node's failure. The message's text tells whether the run may have been charged, and also the cause
 * where no class names it.
 */
export function nodeWayOut({ errorMessage = '', errorClass = '', keyProvider }: CanvasNodeData) {
  const known = failureOf(errorMessage);
  const failure = { ...known, cause: causeOfClass[errorClass] ?? known.cause };
  // Ark is paid at its own site.
  return wayOutOf({ message: errorMessage, failure }, keyProvider === 'volcengine' ? 'ark' : undefined);
}

export function trackSolutionView(data: CanvasNodeData): void {
  const { mode, taskType, apiRefImages, refImages, errorClass, errorStage } = runRecordOf(data);
  trackEvent('error.solution_view', {
    feature_key: mode && featureKeyForGeneration(mode, taskType, (apiRefImages ?? refImages)?.length ?? 0),
    error_class: errorClass ?? 'UNKNOWN',
    stage: errorStage,
  });
}
