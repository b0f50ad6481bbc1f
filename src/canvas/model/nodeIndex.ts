import { oncePer } from '@/common/oncePer';
import type { CanvasNode } from './records';

/** The nodes of one list by id. */
export interface NodeIndex {
  get(id: string): CanvasNode | undefined;
  has(id: string): boolean;
}

/** Where nodes stand, for every list that they stand in at these places. An entry never changes once it is there. */
type Places = Map<string, number>;

interface Sequence {
  nodes: readonly CanvasNode[];
  places: Places;
}

/** The lists indexed last, with the newest first: one for each order in which the nodes have stood. */
let recent: Sequence[] = [];
const remembered = 4;

/**
 * Whether the nodes stand where an earlier list had them, up to some at the end that only one of the two has. Most edits
 * leave it so, and then the places of that list serve again, which costs a fraction of finding them anew.
 */
function continues(nodes: readonly CanvasNode[], { nodes: before, places }: Sequence): boolean {
  const shared = Math.min(before.length, nodes.length);
  for (let index = 0; index < shared; index++) {
    if (before[index]?.id !== nodes[index]?.id) return false;
  }
  return nodes.slice(shared).every(({ id }, index) => (places.get(id) ?? shared + index) === shared + index);
}

function placesOf(nodes: readonly CanvasNode[]): Places {
  const sequence = recent.find(earlier => continues(nodes, earlier));
  const places = sequence?.places ?? new Map();
  const start = sequence ? Math.min(sequence.nodes.length, nodes.length) : 0;
  for (let index = start; index < nodes.length; index++) places.set(nodes[index]?.id, index);
  recent = [{ nodes, places }, ...recent.filter(other => other !== sequence)].slice(0, remembered);
  return places;
}

/** Lists are never changed in place, so each is indexed once, whoever asks. */
export const nodesById = oncePer((nodes: readonly CanvasNode[]): NodeIndex => {
  const places = placesOf(nodes);
  const get = (id: string) => {
    const node = nodes[places.get(id) ?? -1];
    // The places may tell of nodes that only other lists have.
    return node?.id === id ? node : undefined;
  };
  return { get, has: id => get(id) !== undefined };
});
