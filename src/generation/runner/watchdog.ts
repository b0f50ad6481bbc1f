/*
 * Ends the loading state of nodes that have waited beyond their time budget. A pass goes over the
 * nodes, skips those that aren't loading content, and writes the patch that the judgement returns,
 * if any. Waits are measured from a map that lives as long as the page, so a pass builds on what
 * earlier ones noted there.
 */
import { type CanvasNode, type ContentNode, isContent } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { createLog } from '@/common/log';
import { settleOpenNodeTasks } from '@/platform/telemetry/taskTelemetry';
import type { NodePatch, UpdateNodeData } from '../records';
import { buildNodeErrorState } from '../results/errors';
import { generationProgress } from './generationProgress';
import { isValidTime, loadingBudgetFor } from './loadingState';
import { hasReconnectableTask } from './taskState';

const log = createLog('GenTask');

export const watchdogIntervalMs = 30_000;

/**
 * The time that a run had loaded when this page first saw it, and the moment of that: a clock may be set during a film.
 */
const firstSeen = new Map<string, { waitedMs: number; at: number }>();

function waitOf(id: string, startedAt: number, now: number): number {
  // The start time is part of the key, so a new run of the same node is measured afresh.
  const run = `${id} ${startedAt}`;
  const seen = firstSeen.get(run) ?? { waitedMs: Math.max(0, now - startedAt), at: performance.now() };
  firstSeen.set(run, seen);
  // A run first seen after 40 s and judged again 30 s later gives 70,000 ms, even if the wall
  // clock was moved in between.
  return seen.waitedMs + performance.now() - seen.at;
}

function judge({ id, data }: ContentNode, now: number): NodePatch | undefined {
  const { loadingStartedAt, loadingBudgetMs, mode } = data;
  if (!isValidTime(loadingStartedAt)) {
    log.info(`watchdog-backfill result=${id} reason=missing-loadingStartedAt`);
    // With no usable start there is nothing to measure yet, so the budget counts from this pass.
    return { loadingStartedAt: now };
  }
  const waitedMs = waitOf(id, loadingStartedAt, now);
  if (waitedMs <= loadingBudgetFor(mode, loadingBudgetMs)) return undefined;
  // Open slots count here too, not just the node's own task.
  const isReconnectable = hasReconnectableTask(data);
  const verdict = isReconnectable ? 'timeout-reconnectable' : 'timeout-error';
  log.warn(`watchdog-timeout result=${id} mode=${mode} elapsedMs=${waitedMs} verdict=${verdict}`);
  generationProgress.clearNode(id);
  if (isReconnectable) {
    const errorMessage = '生成等待超时——任务可能仍在后台执行，可点击重新连接';
    return {
      ...clearedErrorFields,
      status: 'error',
      progress: undefined,
      errorMessage,
      timeoutReconnectable: true,
    };
  }
  // Reached only when nothing can be asked for again; the branch above returns first and leaves
  // the telemetry tasks alone.
  settleOpenNodeTasks(id, {
    status: 'timeout',
    errorCode: 'WATCHDOG_TIMEOUT',
    errorClass: 'TIMEOUT',
    waitedMs,
  });
  return buildNodeErrorState(new Error('生成等待超时，请重试'), undefined, { errorClass: 'TIMEOUT' });
}

/** Gives up the nodes that have loaded for too long. Their runs go on: a late result replaces the error. */
export function giveUpOverdueNodes(
  nodes: readonly CanvasNode[],
  write: UpdateNodeData,
  now = Date.now(),
): void {
  for (const node of nodes) {
    const patch = isContent(node) && node.data.status === 'loading' && judge(node, now);
    if (patch) write(node.id, patch);
  }
}
