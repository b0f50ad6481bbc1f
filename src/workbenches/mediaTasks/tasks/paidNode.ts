import { useAuthState } from '@/account/authState';
import { askToLogIn } from '@/account/login/askToLogIn';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { requestNodeFocus } from '@/canvas/model/commands/nodeFocus';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { addBesideSource, contentNode } from '@/canvas/view/results/besideSource';
import { loadingFields } from '@/generation/launch/generateBatch';
import type { RunNodeData } from '@/generation/records';
import { resolveAccessForModel } from '@/generation/runner/modelAccess';
import { toast } from '@/kit/dialogs/toast';

/**
 * Checks whether something can be ordered for this film. Answers the reason against it, which the user has been told.
 */
export function refuseOrder(sourceNodeId: string, modelId: string): string | undefined {
  if (isCanvasReadonly()) return '只读查看中，不能生成';
  if (!useAuthState.getState().isAuthenticated) {
    const reason = '请先登录后再生成';
    void askToLogIn(reason);
    return reason;
  }
  if (!resolveAccessForModel(modelId).apiKey) {
    const reason = '没有取到登录令牌，请退出重新登录';
    toast.error(reason);
    return reason;
  }
  if (contentNode(sourceNodeId)) return undefined;
  toast.error('源视频节点不存在');
  return '源视频节点不存在';
}

/**
 * Adds the node that waits beside the film for an ordered result. It has the whole run, so that a retry needs nothing
 * else.
 */
export function addWaitingNode(
  sourceNodeId: string,
  feature: string,
  record: RunNodeData,
  { select }: { select: boolean },
): string | undefined {
  const data = { ...withoutUndefined(record), ...loadingFields(1, Date.now()) };
  const id = createNewNodeId();
  // The node already has the shape of its result, so that nothing jumps when that arrives.
  const size = record.mode === 'VIDEO' ? sizeLikeMediumOf(contentNode(sourceNodeId)) : undefined;
  if (!addBesideSource(sourceNodeId, data, { id, feature, select, size })) return undefined;
  if (select) requestNodeFocus(id);
  return id;
}
