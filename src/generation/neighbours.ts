import type { NodeMode } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';

/** A task as the usage statistics learn of it. */
export interface TaskTelemetryStart {
  /** The result id; runs that are repeated under it form a chain. */
  nodeId: string;
  /** The node that holds the result. */
  ownerId: string;
  featureKey: string;
  entry: string;
  mode: NodeMode;
  modelId: string;
  provider: string;
  refImageCount: number;
  taskType?: string;
}

export interface TaskOutcome {
  status: 'success' | 'failed' | 'timeout';
  errorCode?: string;
  errorClass?: string;
  errorText?: string;
  stage?: string;
  waitedMs?: number;
  /** The gateway's request id. */
  generationRef?: string;
}

/** "deferred": the back end doesn't know the request yet. */
export type DeliveryFailure = 'fatal' | 'transient' | 'deferred';

/** What the generation room needs of later rooms and of later work. None of these may throw. */
export interface GenerationNeighbours {
  /** Answers the task's uid; empty when none was made. */
  startTaskTelemetry(task: TaskTelemetryStart): string;
  /** Takes over a task that an earlier page load has started. */
  adoptTaskTelemetry(
    uid: string,
    resultId: string,
    startedAt: number,
    ownerId: string,
    options?: { retryChain: boolean },
  ): void;
  /** The task that was last started under a result id. */
  latestTaskUidFor(resultId: string): string | undefined;
  /** Ends that task. A task ends once: later calls do nothing. */
  settleNodeTaskTelemetry(resultId: string, outcome: TaskOutcome): void;
  /** Ends every open task of a node. */
  settleOwnerTaskTelemetry(nodeId: string, outcome: TaskOutcome): void;
  /** Adds what the user did in a panel to the usage statistics. */
  trackEvent(name: string, fields: Record<string, unknown>): void;

  /** Keeps a report that could not be delivered, to send it to this path of the admin back end later. */
  enqueueReport(path: string, report: { generation_ref: string }, failure: DeliveryFailure): void;
  /** A run has cost something. */
  refreshCreditsSilently(): void;
  /** Whether a node's card holds crops or library images that the document doesn't know of. */
  hasSessionRefs(nodeId: string): boolean;
}

const nobody: GenerationNeighbours = {
  startTaskTelemetry: () => '',
  adoptTaskTelemetry: () => {},
  latestTaskUidFor: () => undefined,
  settleNodeTaskTelemetry: () => {},
  settleOwnerTaskTelemetry: () => {},
  trackEvent: () => {},
  enqueueReport: () => {},
  refreshCreditsSilently: () => {},
  hasSessionRefs: () => false,
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
