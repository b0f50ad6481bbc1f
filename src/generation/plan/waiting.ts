import { membersOf } from '@/canvas/model/members';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { type CanvasNode, type CanvasNodeData, isContent } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import type { RunWish } from './records';

const nameOf = (data: CanvasNodeData) => getNodeDisplayName(data) || '未命名节点';

/** A line from a workbench says that its picture or sound is wanted. */
function describeEmpty(sources: readonly CanvasNode[]): string | undefined {
  const empty = sources
    .filter(isContent)
    .find(({ data }) => nodeKindFacts(data)?.isWorkbench && !getNodeMediaKind(data));
  if (!empty) return undefined;
  const { connectInstead = '还没有可用的画面，请先生成，或断开连线' } = nodeKindFacts(empty.data) ?? {};
  return `「${nameOf(empty.data)}」${connectInstead}`;
}

const isUnderWay = ({ status, depthVideo }: CanvasNodeData) =>
  status === 'loading' || (isRecord(depthVideo) && !depthVideo.error);

/** Without what is still being made, also in a group or a deck, the run would be paid for something else. */
export function describeWaiting(
  { mode, sources = [], isFromSelection }: RunWish,
  nodes: readonly CanvasNode[],
): string | undefined {
  const awaited = sources
    .flatMap(source => membersOf(source, nodes))
    // A text is made from texts alone.
    .filter(({ data }) => mode !== 'TEXT' || data.mode === 'TEXT')
    .find(({ data }) => isUnderWay(data) && !getNodeMediaKind(data));
  if (!awaited) return isFromSelection || mode === 'TEXT' ? undefined : describeEmpty(sources);
  const name = nameOf(awaited.data);
  return isFromSelection
    ? `选中的「${name}」还在生成，请等它完成，或取消选中`
    : `连入的「${name}」还在生成，请等它完成，或断开连线`;
}
