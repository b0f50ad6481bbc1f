import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { neighbours } from '../../neighbours';
import { readNodePromptText } from '../../prompt/workbenchPrompt';
import type { BatchResult, RunNodeData } from '../../records';
import {
  approveRun,
  countReferences,
  inferTaskOf,
  listMissingInputs,
  refuseMissingInputs,
  settleTaskType,
} from '../checkRun';
import type { RegenerateRequest } from '../events';
import { batchOf, loadingFields, onGenerateBatch, outputCountOf } from '../generateBatch';
import { configOfRecord } from '../modeParams';
import { connectedSourceIds } from '../references/collectReferences';
import { orderRunSourceIds } from '../references/runReferences';
import { buildReferenceFields, type RunReferences, referencedNodeIds } from '../runRecord';
import { type StartedRun, startRun } from '../startRun';
import { collectRerunReferences } from './rerunReferences';
import { startRerun } from './resetNode';
import { createRunGuard, isInPlaceRerun, tooFastText } from './runGuard';
import { readRecipe } from './storedRecipe';

/** The user has been told why a run didn't start; `reason` repeats it where it is known here. */
export type RegenerateOutcome = ({ started: true } & StartedRun) | { started: false; reason?: string };

const guard = createRunGuard();

function refuse(reason: string): RegenerateOutcome {
  toast.warning(reason);
  return { started: false, reason };
}

/** A stored task stays while its references fit it. Without any left, it is refused rather than run from words alone. */
function taskTypeFor(record: RunNodeData) {
  const counts = countReferences(record);
  const task = { mode: record.mode, modelId: record.apiModel, taskType: record.taskType, counts };
  const hasReferences = counts.images + counts.videos + counts.audios > 0;
  const fits = record.taskType && listMissingInputs({ ...task, hasPromptInput: true }).length === 0;
  return hasReferences && !fits ? (inferTaskOf(task) ?? undefined) : record.taskType;
}

function withReferences(recipe: RunNodeData, references: RunReferences): RunNodeData {
  const fields = buildReferenceFields(references, recipe.apiModel, openDocument.nodes);
  const record = { ...recipe, ...fields };
  return { ...record, taskType: taskTypeFor(record) };
}

/** The node takes the run itself, as one undo step. What was typed since it was asked for waits for the next one. */
function runInNode(
  nodeId: string,
  record: RunNodeData,
  imageCount: number,
  asked: CanvasNodeData,
): BatchResult[] {
  const now = Date.now();
  function rerun(data: CanvasNodeData) {
    const typed = readNodePromptText(data);
    const draftPrompt = typed === readNodePromptText(asked) ? undefined : typed;
    return startRerun(data, { ...record, draftPrompt, ...loadingFields(imageCount, now) }, now);
  }
  const nodes = openDocument.nodes.map(node =>
    node.id === nodeId && isContent(node) ? { ...node, data: rerun(node.data) } : node,
  );
  return changeNodes(nodes) ? [batchOf(nodeId, [nodeId], imageCount)] : [];
}

async function rerun(
  request: RegenerateRequest,
  data: CanvasNodeData,
  isInPlace: boolean,
): Promise<RegenerateOutcome> {
  const { sourceNodeId: nodeId, runInPlace, overrideData } = request;
  const projectId = currentProject()?.id;
  const recipe = readRecipe(data, request);
  if (!recipe) return refuse('未选择生成模型，请在工作台中选择模型后重试');
  const followsConnections = !runInPlace && !overrideData;
  const collect = () => {
    const { nodes, connections } = openDocument;
    return collectRerunReferences({ nodeId, recipe, nodes, connections, followsConnections });
  };
  if (!(await neighbours.drawPictures(referencedNodeIds(collect())))) return { started: false };
  const { nodes, connections } = openDocument;
  const references = collect();

  const draft = withReferences(recipe, references);
  const config = configOfRecord(draft);
  const reason = refuseMissingInputs(draft, config);
  const task = !reason && settleTaskType(draft, config);
  if (!task) return { started: false, reason };
  const record = { ...draft, taskType: task.effectiveTaskType };

  // One failed video of four is retried alone.
  const isRetry = isInPlace && !runInPlace;
  const count = isRetry && record.mode !== 'IMAGE' ? 1 : outputCountOf(record);
  const isApproved = await approveRun(record, count);
  // Meanwhile the node may go, or its project give way to a copy that has the same node.
  if (!isApproved || leftOriginProject(projectId) || !openDocument.node(nodeId)) return { started: false };

  const ownCount = record.mode === 'IMAGE' ? count : 1;
  const batches = isInPlace ? runInNode(nodeId, record, ownCount, data) : [];
  const newCount = isInPlace ? count - ownCount : count;
  if (newCount > 0) {
    const sources = {
      referenceNodeIds: referencedNodeIds(references),
      promptSourceNodeIds: record.promptSourceNodeIds,
      candidateSourceIds: connectedSourceIds(nodeId, connections),
    };
    batches.push(
      ...onGenerateBatch(orderRunSourceIds(sources, nodes), newCount, withoutUndefined(record), nodeId),
    );
  }
  const [first] = batches;
  if (!first) return { started: false };

  // The page has one toast, so all changes share it.
  const notice = [...references.lost, ...references.gained].join('\n');
  if (notice) toast[references.lost.length > 0 ? 'warning' : 'info'](notice);
  const resultIds = batches.flatMap(batch => batch.resultIds);
  return { started: true, ...startRun([{ ...first, resultIds }], withoutUndefined(record)) };
}

/** Runs a node's own recipe again, whatever the console shows. Nothing is written unless the run starts. */
export async function regenerate(request: RegenerateRequest): Promise<RegenerateOutcome> {
  const { sourceNodeId } = request;
  const node = openDocument.node(sourceNodeId);
  if (!node || !isContent(node)) return refuse('节点已不存在');
  if (isCanvasReadonly()) return { started: false };
  if (node.data.nodeKind === 'panorama') {
    sendWindowEvent('orvex_regenerate_panorama', { sourceNodeId });
    return { started: false };
  }
  if (isInPlaceRerun(request.runInPlace, node.data)) {
    const busy = guard.describeBusy(sourceNodeId);
    return busy ? refuse(busy) : guard.whilePreparing(sourceNodeId, () => rerun(request, node.data, true));
  }
  if (guard.passThrottle(sourceNodeId))
    return guard.whilePreparing(sourceNodeId, () => rerun(request, node.data, false));
  toast.warning(tooFastText, { duration: 1000, position: 'center' });
  return { started: false, reason: tooFastText };
}
