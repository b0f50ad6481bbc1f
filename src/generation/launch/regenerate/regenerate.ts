import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { RunPlan } from '../../plan/records';
import { runFromNode } from '../../plan/runFromNode';
import { type RunOutcome, refuse } from '../../plan/startPlan';
import type { RegenerateRequest } from '../events';
import { planRerun } from './planRerun';
import { isInPlaceRerun } from './runGuard';
import { readRecipe } from './storedRecipe';

/** Runs a node's own recipe again, whatever the console shows. Nothing is written unless the run starts. */
export async function regenerate(request: RegenerateRequest): Promise<RunOutcome> {
  const { sourceNodeId: nodeId, runInPlace } = request;
  const node = openDocument.node(nodeId);
  if (node && isContent(node) && node.data.nodeKind === 'panorama') {
    sendWindowEvent('orvex_regenerate_panorama', { sourceNodeId: nodeId });
    return { started: false };
  }
  if (!node || !isContent(node)) return refuse('节点已不存在');
  const recipe = readRecipe(node.data, request);
  if (!recipe) return refuse('未选择生成模型，请在工作台中选择模型后重试');

  let notices: { lost: string[]; gained: string[] } = { lost: [], gained: [] };
  const plan = (): RunPlan => {
    const { nodes, connections } = openDocument;
    const rerun = planRerun({ nodeId, recipe, nodes, connections });
    notices = rerun.notices;
    return rerun.plan;
  };
  const outcome = await runFromNode(nodeId, data => isInPlaceRerun(runInPlace, data), plan);
  // The page has one toast, so all changes share it.
  const notice = [...notices.lost, ...notices.gained].join('\n');
  if (outcome.started && notice) toast[notices.lost.length > 0 ? 'warning' : 'info'](notice);
  return outcome;
}
