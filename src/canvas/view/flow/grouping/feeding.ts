import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { buildConnection, connectedSourceIds } from '@/canvas/model/connections';
import { isFoldMember, standInFor } from '@/canvas/model/folds/foldLinks';
import { filterList, mapList, mapRecord } from '@/canvas/model/lists';
import { nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import { mediumKindOf, placesOf, withSources } from '@/canvas/model/places';
import { type CanvasConnection, type CanvasNode, type ContentNode, isContent } from '@/canvas/model/records';
import { collectUpstreamSourceNodes } from '@/generation/launch/references/collectReferences';
import { getNodeMode, modelsOfNode } from '@/generation/rules/nodeModels';

export interface Canvas {
  nodes: readonly CanvasNode[];
  connections: CanvasConnection[];
}

/** The nodes that feed one, as far as they count for it. */
export function feeding({ id, data }: ContentNode, { nodes, connections }: Canvas, maxImages?: number) {
  return collectUpstreamSourceNodes(id, nodes, connections, {
    // A sound is made from a deck's top card alone.
    foldStacks: getNodeMode(data) === 'AUDIO' ? undefined : { maxImages },
    // A picture that is still to be made will feed what its group feeds.
    isTaken: node => mediumKindOf(node) !== undefined,
  });
}

/**
 * Those of them that are sent: a deck may hold more pictures than the model takes. With lines of their own, these would be
 * too many.
 */
export const sentTo = (target: ContentNode, canvas: Canvas) =>
  feeding(target, canvas, modelsOfNode(target.data).model?.config.maxReferenceImages);

/** The node, and the lines, with which these feed it, and no other cards of their decks. */
export function fedBy(
  target: ContentNode,
  wanted: readonly ContentNode[],
  { nodes, connections }: Canvas,
): [ContentNode, CanvasConnection[]] {
  const byId = nodesById(nodes);
  const isWanted = (id: string) => wanted.some(source => source.id === id);
  const reached = feeding(target, { nodes, connections });
  const lost = wanted.filter(({ id }) => !reached.some(source => source.id === id));
  const direct = connectedSourceIds(target.id, connections);
  const beginnings = lost.map(({ id }) => {
    const top = standInFor(id, byId);
    return isWanted(top) ? top : id;
  });
  const added = [...new Set(beginnings)].filter(id => !direct.includes(id));
  const lines =
    added.length > 0
      ? [...connections, ...added.map(id => buildConnection(id, target.id, Date.now()))]
      : connections;

  // One that was disconnected has left its place open. As a card of a deck it would take that again.
  const returned = feeding(target, { nodes, connections: lines }).filter(
    source => isFoldMember(source) && !isWanted(source.id),
  );
  if (lost.length + returned.length === 0) return [target, lines];
  const places = mapRecord(placesOf(target.data), ids =>
    (ids as string[] | undefined)?.filter(id => !returned.some(source => source.id === id)),
  );
  const placed = Object.values(places).flat();
  const data = { ...target.data, places };
  const isPlaced = wanted.every(({ id }) => placed.includes(id));
  return [{ ...target, data: isPlaced ? data : withSources(data, wanted) }, lines];
}

/** Takes one reference off a node. The other cards of its deck stay. */
export function removeSource(sourceId: string, targetId: string): void {
  const { nodes, connections } = openDocument;
  const target = openDocument.node(targetId);
  if (!target || !isContent(target)) return;
  const left = filterList(connections, line => line.source !== sourceId || line.target !== targetId);
  // A deck that stays connected keeps all its cards, also those for which there was no room.
  const fed = [...sentTo(target, openDocument), ...feeding(target, { nodes, connections: left })];
  const others = feeding(target, openDocument).filter(
    source => source.id !== sourceId && fed.includes(source),
  );
  const [next, lines] = fedBy(target, others, { nodes, connections: left });
  changeNodes(
    mapList(nodes, node => (node === target ? next : node)),
    lines,
  );
}
