import { mapList } from '../lists';
import { withData } from '../nodeData';
import { type NodeIndex, nodesById } from '../nodeIndex';
import type { CanvasNode, CanvasNodeData, FoldGroup, FoldStack, Point } from '../records';

export type NodeMap = Pick<NodeIndex, 'get' | 'has'>;

/**
 * The links between a fold host and its members, and between the host of a multi-stack and its decks. Each link stands
 * at both ends and holds only while both agree, so a node that went missing can't keep others hidden.
 */

export function getFoldStack(node: CanvasNode | undefined): FoldStack | undefined {
  return node?.data.foldStack as FoldStack | undefined;
}

export function getFoldGroup(node: CanvasNode | undefined): FoldGroup | undefined {
  return node?.data.foldGroup as FoldGroup | undefined;
}

export function isFoldMember({ data }: CanvasNode): boolean {
  return Boolean(data.foldedInto || data.foldGroupOf);
}

export function isHiddenOutsideFold(node: CanvasNode): boolean {
  return Boolean(node.hidden) && !isFoldMember(node);
}

export function isValidFoldMember(node: CanvasNode, byId: NodeMap): boolean {
  const host = byId.get(node.data.foldedInto as string);
  return getFoldStack(host)?.memberIds.includes(node.id) ?? false;
}

export function isValidFoldDeck(node: CanvasNode, byId: NodeMap): boolean {
  const lead = byId.get(node.data.foldGroupOf as string);
  return Boolean(getFoldStack(lead)) && (getFoldGroup(lead)?.deckIds.includes(node.id) ?? false);
}

export function validMemberIds(host: CanvasNode, byId: NodeMap): string[] {
  const memberIds = getFoldStack(host)?.memberIds ?? [];
  return memberIds.filter(id => byId.get(id)?.data.foldedInto === host.id);
}

/** Whether a host is shown as the card of its stack. */
export function isCollapsedFoldHost(node: CanvasNode, byId: NodeMap): boolean {
  return !node.hidden && getFoldStack(node) !== undefined && validMemberIds(node, byId).length > 0;
}

function isPoint(value: unknown): value is Point {
  const { x, y } = (value ?? {}) as Partial<Point>;
  return Number.isFinite(x) && Number.isFinite(y);
}

/** The node that is seen in a folded one's place: its deck, or the first of the decks that are piled there. */
export function standInFor(id: string, byId: NodeMap): string {
  const node = byId.get(id);
  const deck = node && isValidFoldMember(node, byId) ? byId.get(node.data.foldedInto as string) : node;
  if (!deck) return id;
  return isValidFoldDeck(deck, byId) ? (deck.data.foldGroupOf as string) : deck.id;
}

/** The data fields that mend a node's own fold links; empty when all hold. */
function findFaults(node: CanvasNode, byId: NodeMap): Partial<CanvasNodeData> {
  const { foldedInto, foldGroupOf: leadId } = node.data;
  const stack = getFoldStack(node);
  const group = getFoldGroup(node);
  const faults: Partial<CanvasNodeData> = {};

  if (foldedInto && !isValidFoldMember(node, byId)) faults.foldedInto = undefined;
  if (stack) {
    const memberIds = validMemberIds(node, byId);
    if (memberIds.length === 0) faults.foldStack = undefined;
    else if (memberIds.length < stack.memberIds.length) faults.foldStack = { ...stack, memberIds };
  }
  if (leadId && !(stack && isValidFoldDeck(node, byId))) faults.foldGroupOf = undefined;
  if (group) {
    const isDeck = (id: string) =>
      getFoldStack(byId.get(id)) !== undefined && byId.get(id)?.data.foldGroupOf === node.id;
    const deckIds = stack ? group.deckIds.filter(isDeck) : [];
    if (deckIds.length === 0) faults.foldGroup = undefined;
    else if (deckIds.length < group.deckIds.length) faults.foldGroup = { ...group, deckIds };
  }
  return faults;
}

/** Mends all fold links in one pass, which may break others by taking their other end. Null when every link holds. */
export function repairFoldLinks(nodes: CanvasNode[]): CanvasNode[] | null {
  const byId = nodesById(nodes);
  const repaired = mapList(nodes, node => {
    const { foldedInto, foldStack, foldGroup, foldGroupOf: leadId } = node.data;
    if (!foldedInto && !foldStack && !foldGroup && !leadId) return node;
    const faults = findFaults(node, byId);
    if (Object.keys(faults).length === 0) return node;
    const isReleased = 'foldedInto' in faults || 'foldGroupOf' in faults;
    return { ...withData(node, faults), ...(isReleased && { hidden: false }) };
  });
  return repaired === nodes ? null : repaired;
}

/** Brings every fold link in order and hides exactly the nodes that are folded away. */
export function normalizeFoldState(nodes: CanvasNode[]): CanvasNode[] {
  let current = nodes;
  for (let pass = 0; pass < 4; pass++) {
    const repaired = repairFoldLinks(current);
    if (!repaired) break;
    current = repaired;
  }
  const byId = nodesById(current);
  return mapList(current, node => {
    if (!isFoldMember(node)) return node;
    const hidden = isValidFoldMember(node, byId) || isValidFoldDeck(node, byId);
    return hidden === Boolean(node.hidden) ? node : { ...node, hidden };
  });
}

/** Drops fold records that a damaged file left without their lists or places, which every operation relies on. */
export function dropMalformedFolds(data: CanvasNodeData): CanvasNodeData {
  if (!data.foldStack && !data.foldGroup) return data;
  const { foldStack, foldGroup, ...rest } = data;
  const isStackSound = Array.isArray(foldStack?.memberIds) && isPoint(foldStack.anchor);
  const isGroupSound = Array.isArray(foldGroup?.deckIds) && isPoint(foldGroup.anchor);
  if ((!foldStack || isStackSound) && (!foldGroup || isGroupSound)) return data;
  return { ...rest, ...(isStackSound && { foldStack }), ...(isGroupSound && { foldGroup }) };
}
