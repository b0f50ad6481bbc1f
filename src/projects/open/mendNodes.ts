import { mendNodeData } from '@/canvas/model/damagedData';
import { mapList } from '@/canvas/model/lists';
import type { CanvasNode } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { newRecordId } from '@/common/recordId';

const isSize = (value: unknown) => value === undefined || value === null || Number.isFinite(value);

/** An id of the file's own making must not name what every object has. */
const isUsableId = (id: unknown): id is string => typeof id === 'string' && id !== '' && !(id in {});

/** The canvas measures a node by these. */
function mendFrame(node: CanvasNode): CanvasNode {
  const { width, height, zIndex, style } = node;
  const isSound =
    [width, height, zIndex].every(isSize) &&
    (style === undefined || style === null || (isRecord(style) && [style.width, style.height].every(isSize)));
  if (isSound) return node;
  const { width: _width, height: _height, zIndex: _zIndex, style: _style, ...rest } = node;
  return rest as CanvasNode;
}

/**
 * Gives nodes of damaged or foreign files what the canvas can't do without: an id of their own, a place, and data of the
 * types that everybody expects. What such a node holds would be lost otherwise, or take the whole studio down. The list
 * itself comes back when nothing is missing.
 */
export function mendNodes(nodes: CanvasNode[]): CanvasNode[] {
  const ids = new Set<string>();
  return mapList(nodes, given => {
    const node = mendFrame(given);
    const hasId = isUsableId(node.id) && !ids.has(node.id);
    const id = hasId ? node.id : newRecordId();
    ids.add(id);
    const data = isRecord(node.data) ? mendNodeData(node.data) : node.data;
    return hasId && isRecord(node.position) && data === node.data
      ? node
      : ({ ...node, id, data, position: node.position ?? { x: 0, y: 0 } } as CanvasNode);
  });
}
