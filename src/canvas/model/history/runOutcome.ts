import { primaryMediaFields } from '../mediaFields';
import { withData } from '../nodeData';
import type { CanvasNode, CanvasNodeData } from '../records';
import { errorFields, workingFields } from '../runFields';
import { workbenchResultFields } from '../workbenchFields';

/** What a run writes when it ends, well or badly. */
const outcomeFields = [
  'status',
  'progress',
  ...workingFields,
  ...errorFields,
  'taskId',
  'taskType',
  'generationTasks',
  'slotsPending',
  'selectedImageIndex',
  'localFilePath',
  'hash',
  'assetId',
  'originality',
  'images',
  'thumbnail',
  'sourceUrl',
  'audioTrackId',
  'otherAudioUrls',
  'midjourney',
  ...primaryMediaFields,
  ...workbenchResultFields,
];

/**
 * An older version of a node may show a run that has ended since. Its outcome stays: undoing something else must not
 * take away what the user has waited and paid for, nor leave a node that loads forever.
 */
export function keepFinishedRun(restored: CanvasNode, current: CanvasNode | undefined): CanvasNode {
  const wasRunning = restored.data.status === 'loading' || restored.data.slotsPending;
  // Saving, slicing and transcoding end by taking the status away.
  const hasOutcome = current?.data.status || restored.data.importKind;
  const hasEnded = current && wasRunning && hasOutcome && current.data.status !== 'loading';
  if (!hasEnded) return restored;
  const now = current.data as CanvasNodeData;
  const outcome = Object.fromEntries(outcomeFields.map(field => [field, now[field]]));
  // A text node's result is its text.
  return withData(restored, now.mode === 'TEXT' ? { ...outcome, prompt: now.prompt } : outcome);
}
