import type { NodeRunFields } from './records';

/**
 * Fields that a run writes into its node while it works. Its start time isn't among them: that stays, and tells later
 * whether a parameter was chosen before the run or after it.
 */
export const workingFields = [
  'loadingLabel',
  'loadingBudgetMs',
  'loadingOn',
  'remoteGenerating',
  'importKind',
  'importProgress',
  'launcherRestorable',
  'mjActionPending',
  'generationTask',
  'telemetryTaskUids',
] as const;

/** Fields that a failed run leaves in its node. */
export const errorFields = [
  'errorMessage',
  'errorRawMessage',
  'errorRawDetails',
  'errorSolution',
  'errorCode',
  'errorClass',
  'errorStage',
  'timeoutReconnectable',
  'feedbackSubmitted',
  'feedbackQr',
] as const;

/** How a node's message begins when some of its pictures weren't made. Stored nodes are known by it. */
export const partlyMade = '部分成功';

/** Part of every success and of every new loading state. */
export const clearedErrorFields = Object.fromEntries(errorFields.map(field => [field, undefined]));

/** A failed run as it is written into its node. */
export type NodeErrorState = Pick<NodeRunFields, 'status' | 'progress' | (typeof errorFields)[number]>;
