import { boxAround } from '@/canvas/model/boxes';
import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { onDeleteNodes } from '@/canvas/model/commands/deleteNodes';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { clearSelection, selectNodes } from '@/canvas/model/commands/selectNodes';
import { withCollapsedFoldHostSize } from '@/canvas/model/folds/deckCard';
import { isFoldMember } from '@/canvas/model/folds/foldLinks';
import { nodeAbsoluteBox, normalizeParentNodeOrder, parentsOf } from '@/canvas/model/geometry';
import { filterList, mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { type CanvasNode, type GroupNode, isGroup, type Point } from '@/canvas/model/records';
import { moveInto } from '@/canvas/model/reparent';
import { growToHoldMembers } from '../../groups/arrangeGroup';
import { nextGroupLabel } from '../../groups/groupLabel';
import { frameAround } from './frame';
import { keepFed } from './keepFed';

const emptyGroupSize = { width: 400, height: 300 };

/** The innermost group that holds all of these nodes. */
function sharedGroupId(members: readonly CanvasNode[], nodes: CanvasNode[]): string | undefined {
  const [first = [], ...others] = members.map(member => parentsOf(member, nodes));
  return first.find(group => others.every(parents => parents.includes(group)))?.id;
}

/** A group around the given nodes, or an empty one at the position. Answers its id. */
export function handleCreateGroup(position: Point, nodeIds: readonly string[] = []): string | undefined {
  const { nodes } = openDocument;
  const ids = new Set(nodeIds);
  // A member that is named together with its group comes along inside it.
  const isMember = (node: CanvasNode) =>
    ids.has(node.id) && !parentsOf(node, nodes).some(({ id }) => ids.has(id));
  const members = nodes.filter(isMember);
  const bounds = boxAround(
    withCollapsedFoldHostSize(nodes)
      .filter(isMember)
      .map(node => nodeAbsoluteBox(node, nodes)),
  );
  const { x, y, width, height } = bounds ? frameAround(bounds) : { ...position, ...emptyGroupSize };
  const free: GroupNode = {
    id: createNewNodeId().replace('node', 'group'),
    type: 'group',
    position: { x, y },
    style: { width, height },
    zIndex: 0,
    data: { label: nextGroupLabel(nodes, members), colorIndex: 0 },
  };
  const homeId = sharedGroupId(members, nodes);
  const group = homeId ? moveInto(free, homeId, nodes) : free;
  const withGroup = nodes.toSpliced(members[0] ? nodes.indexOf(members[0]) : nodes.length, 0, group);
  const grouped = withGroup.map(node =>
    isMember(node) ? { ...moveInto(node, group.id, withGroup), selected: false } : node,
  );
  const ordered = normalizeParentNodeOrder(grouped);
  if (!changeNodes(homeId ? growToHoldMembers(ordered, homeId) : ordered)) return undefined;
  if (members.length > 0) selectNodes([group.id]);
  return group.id;
}

export function handleGroupSelected(nodeIds: readonly string[] = openDocument.selectedNodeIds): void {
  const first = nodeIds.map(openDocument.node).find(Boolean);
  if (first) handleCreateGroup(first.position, nodeIds);
}

/** Dissolves the groups among the nodes. Where there is none, the nodes leave the groups that they are in. */
export function handleUngroup(nodeIds: readonly string[] = openDocument.selectedNodeIds): void {
  const { nodes } = openDocument;
  const ids = new Set(nodeIds);
  const groupIds = new Set(nodes.filter(node => ids.has(node.id) && isGroup(node)).map(({ id }) => id));
  const freed = mapList(nodes, node => {
    const leaves = node.parentId && (groupIds.size > 0 ? groupIds.has(node.parentId) : ids.has(node.id));
    if (!leaves) return node;
    const home = groupIds.size > 0 ? parentsOf(node, nodes).find(({ id }) => !groupIds.has(id)) : undefined;
    // A card stays in its deck.
    return { ...moveInto(node, home?.id ?? null, nodes), hidden: isFoldMember(node), selected: false };
  });
  const left = filterList(freed, ({ id }) => !groupIds.has(id));
  if (changeNodes(...keepFed(openDocument, left))) clearSelection();
}

/** Deletes nodes. What lay in a deleted group stays, and goes on feeding what the group has fed. */
export const handleDelete = (nodeIds: readonly string[]): boolean =>
  onDeleteNodes(nodeIds, rest => keepFed(openDocument, rest));
