import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { motionReferenceLimits } from '@/models/video/klingMotion';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { updateNodeData } from '@/projects/services';
import { checkReferenceMedia } from '../checks/referenceMedia';
import { onGenerateBatch, outputCountOf } from '../launch/generateBatch';
import { hasJimengSession, isJimengWebRun, runJimengAutomation } from '../launch/jimengAutomation';
import { refuseMissingKey } from '../launch/missingKey';
import { nodesWithRun } from '../launch/regenerate/resetNode';
import { readNodePromptText } from '../prompt/workbenchPrompt';
import type { RunNodeData } from '../records';
import { dispatchBatchRuns } from '../services';
import type { RunPlan } from './records';

/** A run whose nodes are on the canvas and whose tasks are under way. */
export interface StartedRun {
  resultIds: string[];
  /** Resolves when all tasks have ended, and never rejects: each failure stands on its node. */
  finished: Promise<unknown>;
}

/** The user has been told why a run didn't start; `reason` repeats it where it is known here. */
export type RunOutcome = ({ started: true } & StartedRun) | { started: false; reason?: string };

export function refuse(reason: string): RunOutcome {
  if (reason) toast.warning(reason, { position: 'center' });
  return { started: false, reason };
}

const askVideoCount = (count: number) =>
  confirmDialog({
    title: '批量生成视频',
    message: `将一次性生成 ${count} 个视频，确认继续？`,
    confirmLabel: '确认生成',
  });

export interface RunTarget {
  /** Takes the first result itself: the node as it was when the run was asked for. */
  inPlace?: { nodeId: string; data: CanvasNodeData };
  /** New nodes come beside it. */
  anchorId?: string;
  /** Asked before several videos are paid for. Without it, the page's own confirm dialog asks. */
  confirmVideoCount?(count: number): Promise<boolean>;
}

/** The last checks: there is a key, the references are measured, and several videos are confirmed. */
async function approve(record: RunNodeData, count: number, confirmVideoCount = askVideoCount) {
  const hasKey = isJimengWebRun(record)
    ? hasJimengSession()
    : !refuseMissingKey(record.apiModel, record.mode);
  if (!hasKey) return false;
  if (record.taskType === 'MOTION_CONTROL') {
    const media = { image: record.refImage, video: record.refVideos?.[0] };
    const problem = await checkReferenceMedia(media, motionReferenceLimits);
    if (problem) {
      toast.warning(problem, { position: 'center', duration: 8000 });
      return false;
    }
  }
  return record.mode !== 'VIDEO' || count < 2 || confirmVideoCount(count);
}

/** The node takes the run itself, as one undo step. What was typed since it was asked for waits for the next one. */
function runInNode(
  { nodeId, data: asked }: NonNullable<RunTarget['inPlace']>,
  record: RunNodeData,
  imageCount: number,
): string[] {
  const typed = readNodePromptText(openDocument.node(nodeId)?.data as CanvasNodeData);
  const draftPrompt = typed === readNodePromptText(asked) ? undefined : typed;
  const nodes = nodesWithRun(nodeId, { ...record, draftPrompt }, imageCount);
  return changeNodes(nodes) ? [nodeId] : [];
}

/** Pays for a plan: the one way from what was wanted to an order. Nothing is written unless the run starts. */
export async function startPlan(
  { record, lacks, sourceIds }: Pick<RunPlan, 'record' | 'lacks' | 'sourceIds'>,
  target: RunTarget = {},
): Promise<RunOutcome> {
  if (lacks.length > 0) return refuse(lacks.join('\n'));
  const { inPlace, anchorId = inPlace?.nodeId } = target;
  const projectId = currentProject()?.id;
  const count = outputCountOf(record);
  const isApproved = await approve(record, count, target.confirmVideoCount);
  // While the user was asked, the node may have gone, or its project given way to a copy with the same node.
  const isGone = leftOriginProject(projectId) || (anchorId && !openDocument.node(anchorId));
  if (!isApproved || isGone) return { started: false };

  const imageCount = record.mode === 'IMAGE' ? count : 1;
  const resultIds = inPlace ? runInNode(inPlace, record, imageCount) : [];
  const newCount = inPlace ? count - imageCount : count;
  const made = withoutUndefined(record);
  if (newCount > 0) resultIds.push(...onGenerateBatch(sourceIds, newCount, made, anchorId));
  if (resultIds.length === 0) return { started: false };
  const finished = isJimengWebRun(made)
    ? runJimengAutomation(made, resultIds, updateNodeData)
    : dispatchBatchRuns(resultIds, made, imageCount);
  return { started: true, resultIds, finished };
}
