import { resolveDeckFaceNode } from '@/canvas/fold/faces/foldDeckStores';
import { isFoldMember } from '@/canvas/model/folds/foldLinks';
import { expandFoldMembers } from '@/canvas/model/folds/foldMembers';
import { nodesById } from '@/canvas/model/nodeIndex';
import { type CanvasNode, isGroup } from '@/canvas/model/records';
import { expandSource } from '@/generation/launch/references/collectReferences';
import type { ConsoleReferenceItem } from '../records';
import { buildReferenceItem } from './items';

export interface CollectedSelection {
  /** One item for each medium, in the order in which the media were found. */
  items: ConsoleReferenceItem[];
  /** The cards of selected fold stacks that hold no medium. */
  foldSkippedNodeIds: string[];
}

/** The media that a selection stands for. Only the stacks among `foldRootIds` count with all their cards. */
export function collectReferenceNodes(
  selected: readonly CanvasNode[],
  nodes: readonly CanvasNode[],
  foldRootIds?: ReadonlySet<string>,
): CollectedSelection {
  const byId = nodesById(nodes);
  const items = new Map<string, ConsoleReferenceItem>();
  const skipped = new Set<string>();

  function add(node: CanvasNode | undefined, marks?: Partial<ConsoleReferenceItem>): boolean {
    const item = buildReferenceItem(node);
    if (!item) return false;
    // A member that is also selected by itself keeps its place. It can't be removed: deselecting it would leave its
    // group.
    if (marks || !items.has(item.nodeId)) items.set(item.nodeId, marks ? { ...item, ...marks } : item);
    return true;
  }

  for (const node of selected) {
    if (isGroup(node)) {
      // Of a deck in a group counts the card that shows.
      for (const { id } of expandSource(node, nodes, false, member => !isFoldMember(member)))
        add(byId.get(resolveDeckFaceNode(id)), { removable: false });
      continue;
    }
    const cards = (foldRootIds?.has(node.id) ?? true) ? expandFoldMembers(node, byId) : [];
    if (cards.length <= 1) add(node);
    else {
      for (const id of cards) {
        if (!add(byId.get(id), { removable: false, dropOnOverflow: true })) skipped.add(id);
      }
    }
  }
  return { items: [...items.values()], foldSkippedNodeIds: [...skipped] };
}
