import { parentsOf } from '@/canvas/model/geometry';
import { groupDescendants } from '@/canvas/model/members';
import { hasNodeContent } from '@/canvas/model/nodeContent';
import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { type CanvasNode, type CanvasNodeData, isGroup } from '@/canvas/model/records';
import type { ConnectDropMenuState } from '../../menus/openMenu';

export type ContentKind = 'image' | 'video' | 'audio' | 'text';

/** The kind of content that a node can give to another; nothing while the node is empty. */
export function selectionContentKind(data: CanvasNodeData): ContentKind | undefined {
  return getNodeMediaKind(data) ?? (data.mode === 'TEXT' && hasNodeContent(data) ? 'text' : undefined);
}

export interface SelectionSources {
  /** The selected nodes and groups that have something to give. */
  sourceIds: string[];
  /** The nodes that it comes from. */
  contentIds: string[];
  kinds: Set<ContentKind>;
}

export function collectSelectionSources(
  selectedIds: readonly string[],
  nodes: CanvasNode[],
): SelectionSources {
  const selected = new Set(selectedIds);
  const sources: SelectionSources = { sourceIds: [], contentIds: [], kinds: new Set() };
  for (const id of selectedIds) {
    const node = nodesById(nodes).get(id);
    if (!node || parentsOf(node, nodes).some(parent => selected.has(parent.id))) continue;
    const countBefore = sources.contentIds.length;
    for (const member of isGroup(node) ? groupDescendants(id, nodes) : [node]) {
      const kind = selectionContentKind(member.data);
      if (!kind) continue;
      sources.kinds.add(kind);
      sources.contentIds.push(member.id);
    }
    if (sources.contentIds.length > countBefore) sources.sourceIds.push(id);
  }
  return sources;
}

/** The request that opens the menu of new nodes for these sources. */
export function menuRequestFor({
  sourceIds,
  contentIds,
  kinds,
}: SelectionSources): Omit<ConnectDropMenuState, 'clientX' | 'clientY'> {
  const from = { sourceNodeId: sourceIds[0] ?? '', sourceNodeIds: sourceIds };
  if (contentIds.length === 0)
    return { ...from, title: '引用选中的节点生成：', emptyHint: '选中的节点还没有内容' };
  const disabledKeys = kinds.has('video') || kinds.has('audio') ? ['image'] : [];
  return { ...from, title: `引用选中的 ${contentIds.length} 个节点生成：`, disabledKeys };
}
