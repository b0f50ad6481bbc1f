import { mapList } from '@/canvas/model/lists';
import type { CanvasNode } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { newRecordId } from '@/common/recordId';

/**
 * Gives nodes of damaged or foreign files what the canvas can't do without: an id of their own and a place. What such a
 * node holds would be lost otherwise. The list itself comes back when nothing is missing.
 */
export function mendNodes(nodes: CanvasNode[]): CanvasNode[] {
  const ids = new Set<string>();
  return mapList(nodes, node => {
    const hasId = typeof node.id === 'string' && node.id !== '' && !ids.has(node.id);
    const id = hasId ? node.id : newRecordId();
    ids.add(id);
    return hasId && isRecord(node.position)
      ? node
      : { ...node, id, position: node.position ?? { x: 0, y: 0 } };
  });
}
