import {
  getNodeAbsolutePosition,
  normalizeParentNodeOrder,
  offsetBetween,
  placeAtAbsolutePosition,
  shifted,
} from '../geometry';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import type { CanvasNode } from '../records';
import { getFoldStack } from './foldLinks';
import { leaveFoldGroup } from './multiStack';

/** Opens a stack where it stands now: its members come along by as much as it was moved. Null without such a stack. */
export function unfoldStack(nodes: CanvasNode[], hostId: string): CanvasNode[] | null {
  const free = leaveFoldGroup(nodes, hostId);
  const host = nodesById(free).get(hostId);
  const stack = getFoldStack(host);
  if (!host || !stack) return null;

  const { anchor, hostOrigin = anchor } = stack;
  const offset = offsetBetween(anchor, getNodeAbsolutePosition(host, free));
  const parentId = host.parentId ?? null;
  const unfolded = free.map(node => {
    if (node === host) {
      const position = shifted(host.position, offsetBetween(anchor, hostOrigin));
      return { ...withData(host, { foldStack: undefined }), position };
    }
    if (node.data.foldedInto !== hostId) return node;
    const shown = { ...withData(node, { foldedInto: undefined }), hidden: false };
    const position = shifted(getNodeAbsolutePosition(node, free), offset);
    return placeAtAbsolutePosition(shown, position, parentId, free);
  });
  return parentId ? normalizeParentNodeOrder(unfolded) : unfolded;
}
