import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { autoNameSource, buildAutoName } from '@/canvas/model/commands/autoName';
import { createConfigNodeData } from '@/canvas/model/newNodeData';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { withSources } from '@/canvas/model/places';
import { type CanvasNodeData, isContent, type NodeMode } from '@/canvas/model/records';
import { TimeoutError, wait, withTimeout } from '@/common/async';
import type { ApiProviderId } from '../catalogue/choices';
import { describeNotReady } from '../launch/readiness';
import { runFromNode } from '../plan/runFromNode';
import { planNode } from '../plan/wishOfNode';
import type { RunNodeData } from '../records';
import { claimNode } from './actions/resultNodes';
import { placeAgentNode } from './addNodes';
import { findCommandNode, rejected } from './args';
import { CanvasCommandError, type ModelChoice } from './records';

const launchWindowMs = 8000;

/** A run that fails this soon is reported with the command, so that the agent needn't ask. */
const earlyFailureMs = 100;

export function checkReadiness(channel: ApiProviderId): void {
  const obstacle = describeNotReady(channel);
  if (!obstacle) return;
  // The agent's answer has no button that logs in.
  if (!useAuthState.getState().isAuthenticated) void askToLogIn(obstacle);
  throw rejected(`${obstacle}。请如实告诉用户，不要重试。`);
}

interface Launch {
  mode: NodeMode;
  model: ModelChoice;
  prompt: string;
  settings: Partial<RunNodeData>;
  refs: readonly string[];
  /** Names the node; without it, the node is known by its prompt. */
  feature?: string;
  extraData?: CanvasNodeData;
}

/** Makes an ordinary node for the run and runs it in place, as a user would. A node that can't start stays as it is. */
export async function launchNode({
  mode,
  model,
  prompt,
  settings,
  refs,
  feature,
  extraData,
}: Launch): Promise<string> {
  const recipe = {
    ...settings,
    mode,
    apiModel: model.id,
    workbenchModel: model.id,
    modelName: model.name,
    prompt,
    originalPrompt: prompt,
  };
  const [anchor] = refs.map(findCommandNode);
  const autoName = feature && buildAutoName({ feature, source: autoNameSource(anchor?.data) });
  const data = withoutUndefined({ ...createConfigNodeData(mode), autoName, ...extraData, ...recipe });
  // A card of a deck that the agent names is meant alone.
  const sources = refs.flatMap(id => openDocument.node(id) ?? []).filter(isContent);
  const nodeId = placeAgentNode(withSources(data, sources), anchor?.id, refs);
  claimNode(nodeId);

  const late = `画布 ${launchWindowMs / 1000} 秒内未确认开始生成，它可能已在生成；若画布上有提示（未登录、模型不可用等）请按提示处理`;
  const outcome = await withTimeout(
    runFromNode(
      nodeId,
      () => true,
      data => planNode(nodeId, data, openDocument),
    ),
    launchWindowMs,
    late,
  ).catch(error => {
    throw error instanceof TimeoutError
      ? new CanvasCommandError('TIMEOUT', late, { nodeId, guided: true })
      : error;
  });
  if (!outcome.started)
    throw rejected(outcome.reason ?? '画布未开始生成，请按画布上的提示处理', { nodeId, guided: true });

  await Promise.race([outcome.finished, wait(earlyFailureMs)]);
  const { status, errorMessage } = openDocument.node(nodeId)?.data ?? {};
  if (status === 'error') throw rejected(String(errorMessage || '生成失败'), { nodeId, terminal: true });
  return nodeId;
}
