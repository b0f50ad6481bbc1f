import { mapList } from './lists';
import type { CanvasNode } from './records';

/** Selects these nodes and no others. */
export function selectExactly(nodes: CanvasNode[], ids: readonly string[]): CanvasNode[] {
  const selectedIds = new Set(ids);
  return mapList(nodes, node => {
    const selected = selectedIds.has(node.id);
    return selected === Boolean(node.selected) ? node : { ...node, selected };
  });
}
