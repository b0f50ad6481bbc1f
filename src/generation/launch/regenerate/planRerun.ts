import { connectedSourceIds } from '@/canvas/model/connections';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import { countReferences, inferTaskOf, listMissingInputs, settleTask } from '../../plan/lacks';
import { buildReferenceFields, referencedNodeIds } from '../../plan/record';
import type { RunPlan } from '../../plan/records';
import { describeLost, renumberReferences } from '../../plan/words';
import type { RunNodeData } from '../../records';
import { configOfRecord } from '../modeParams';
import { orderRunSourceIds } from '../references/runReferences';
import { collectRerunReferences, storedReferences } from './rerunReferences';

/** A stored task stays while its references fit it. Without any left, it is refused rather than run from words alone. */
function taskTypeFor(record: RunNodeData) {
  const counts = countReferences(record);
  const task = { mode: record.mode, modelId: record.apiModel, taskType: record.taskType, counts };
  const hasReferences = counts.images + counts.videos + counts.audios > 0;
  const fits = record.taskType && listMissingInputs({ ...task, hasPromptInput: true }).length === 0;
  return hasReferences && !fits ? (inferTaskOf(task) ?? undefined) : record.taskType;
}

/** A run once more, with its references as the canvas has them now. Its words count them anew. */
export function planRerun(rerun: {
  nodeId: string;
  recipe: RunNodeData;
  nodes: readonly CanvasNode[];
  connections: readonly CanvasConnection[];
}) {
  const { nodeId, recipe, nodes, connections } = rerun;
  const { lost, gained, ...references } = collectRerunReferences(rerun);
  const words = renumberReferences(recipe.prompt, storedReferences(recipe), references);
  const fields = buildReferenceFields(references, recipe.apiModel, nodes);
  const draft: RunNodeData = { ...recipe, ...fields, prompt: words.text };
  const record = { ...draft, taskType: taskTypeFor(draft) };
  const settled = settleTask(record, configOfRecord(record));
  const lack = describeLost(words.lost);
  const plan: RunPlan = {
    record: { ...record, taskType: settled.taskType ?? record.taskType },
    lacks: lack ? [lack] : settled.lacks,
    references,
    sourceIds: orderRunSourceIds(
      {
        referenceNodeIds: referencedNodeIds(references),
        promptSourceNodeIds: record.promptSourceNodeIds,
        candidateSourceIds: connectedSourceIds(nodeId, connections),
      },
      nodes,
    ),
  };
  return { plan, notices: { lost, gained } };
}
