import { LruMap } from '@/common/lruMap';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import type { FeatureKey } from './featureKeys';
import { trackEvent } from './trackEvent';

/** Every task is told twice under one uid: when it starts, and once when it ends. */

export interface TaskTelemetryStart {
  /** Tasks that are repeated under this id form a chain. */
  nodeId: string;
  /** The node that holds the result, when that is another id. */
  ownerId?: string;
  featureKey: string;
  entry: string;
  mode: string;
  modelId: string;
  provider: string;
  refImageCount?: number;
  refVideoCount?: number;
  refAudioCount?: number;
  taskType?: string;
  jobUid?: string;
}

export interface TaskOutcome {
  status: 'success' | 'failed' | 'timeout';
  errorCode?: string;
  errorClass?: string;
  errorText?: string;
  stage?: string;
  waitedMs?: number;
  partialN?: number;
  /** The gateway's request id. */
  generationRef?: string;
}

interface OpenTaskRecord {
  ownerId: string;
  startedAtMs: number;
  featureKey?: string;
  jobUid?: string;
}

const longestMs = 48 * 3_600_000;
const openTasks = new LruMap<string, OpenTaskRecord>(2000);
const chains = new LruMap<string, { lastUid: string; attemptNo: number }>(2000);

/** Kept over restarts: a node that was saved while it ran still names its task. */
const readSettled = () => readJsonSetting<unknown[]>(settingsKeys.settledTasks, Array.isArray, []);

function advanceChain(nodeId: string, uid: string) {
  const { lastUid, attemptNo = 0 } = chains.get(nodeId) ?? {};
  chains.set(nodeId, { lastUid: uid, attemptNo: attemptNo + 1 });
  return { retry_of: lastUid, attempt_no: attemptNo + 1 };
}

/** Answers the task's uid. */
export function startTaskTelemetry({
  nodeId,
  ownerId = nodeId,
  featureKey,
  jobUid,
  ...task
}: TaskTelemetryStart): string {
  const uid = crypto.randomUUID();
  openTasks.set(uid, { ownerId, startedAtMs: Date.now(), featureKey, jobUid });
  trackEvent('task.start', {
    task_uid: uid,
    feature_key: featureKey,
    job_uid: jobUid,
    entry: task.entry,
    mode: task.mode,
    task_type: task.taskType,
    model_id: task.modelId,
    provider: task.provider,
    ref_image_count: task.refImageCount,
    ref_video_count: task.refVideoCount,
    ref_audio_count: task.refAudioCount,
    ...advanceChain(nodeId, uid),
  });
  return uid;
}

/** Takes over a task that an earlier page has started. False for one that is open here, or has ended. */
export function adoptTaskTelemetry(
  uid: string,
  nodeId: string,
  startedAtMs: number,
  ownerId = nodeId,
  { retryChain = true } = {},
): boolean {
  if (!uid || openTasks.get(uid) || readSettled().includes(uid)) return false;
  openTasks.set(uid, { ownerId, startedAtMs });
  if (retryChain) advanceChain(nodeId, uid);
  return true;
}

export function settleTaskTelemetry(uid: string, outcome: TaskOutcome): void {
  const task = openTasks.get(uid);
  if (!task) return;
  openTasks.delete(uid);
  trackEvent('task.settle', {
    task_uid: uid,
    feature_key: task.featureKey,
    job_uid: task.jobUid,
    value: Math.min(longestMs, Math.max(0, Date.now() - task.startedAtMs)),
    status: outcome.status,
    error_code: outcome.errorCode,
    error_text: outcome.errorText,
    error_class: outcome.errorClass,
    generation_ref: outcome.generationRef,
    stage: outcome.stage,
    waited_ms: outcome.waitedMs,
    partial_n: outcome.partialN,
  });
  writeJsonSetting(settingsKeys.settledTasks, [...readSettled(), uid].slice(-300));
}

export const latestTaskUidFor = (nodeId: string): string | undefined => chains.get(nodeId)?.lastUid;

/** Ends the task that was last started under this id. */
export const settleNodeTaskTelemetry = (nodeId: string, outcome: TaskOutcome) =>
  settleTaskTelemetry(latestTaskUidFor(nodeId) ?? '', outcome);

/** Ends every open task of a node. */
export function settleOpenNodeTasks(nodeId: string, outcome: TaskOutcome): void {
  for (const [uid, { ownerId }] of [...openTasks]) if (ownerId === nodeId) settleTaskTelemetry(uid, outcome);
}

export interface FeatureOperation {
  featureKey: FeatureKey;
  op: string;
  status: 'success' | 'failed';
  /** In milliseconds since the epoch. */
  startedAt: number;
  errorCode?: string;
}

/** Tells how something that was done on this machine has ended. */
export function recordOpSettle({ featureKey, op, status, startedAt, errorCode }: FeatureOperation): void {
  trackEvent('op.settle', {
    feature_key: featureKey,
    op,
    status,
    error_code: errorCode,
    value: Math.max(0, Date.now() - startedAt),
  });
}
