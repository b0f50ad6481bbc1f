import { expandFoldMembers } from '@/canvas/model/folds/foldMembers';
import { isNodeDescendantOf } from '@/canvas/model/geometry';
import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { type CanvasNode, isContent, isGroup } from '@/canvas/model/records';
import type { RunWish } from './records';

/** Without what is still being made, also in a group or a deck, the run would be paid for something else. */
export function describeWaiting(
  { mode, sources = [], isFromSelection }: RunWish,
  nodes: readonly CanvasNode[],
): string | undefined {
  const byId = nodesById(nodes);
  const membersOf = (source: CanvasNode) =>
    isGroup(source)
      ? nodes.filter(({ id, parentId }) => parentId && isNodeDescendantOf(id, source.id, nodes))
      : expandFoldMembers(source, byId).flatMap(id => byId.get(id) ?? []);
  const awaited = sources
    .flatMap(membersOf)
    .filter(isContent)
    // A text is made from texts alone.
    .filter(({ data }) => mode !== 'TEXT' || data.mode === 'TEXT')
    .find(({ data }) => data.status === 'loading' && !getNodeMediaKind(data));
  if (!awaited) return undefined;
  const name = getNodeDisplayName(awaited.data) || '未命名节点';
  return isFromSelection
    ? `选中的「${name}」还在生成，请等它完成，或取消选中`
    : `连入的「${name}」还在生成，请等它完成，或断开连线`;
}
