import { Graph, layout } from '@dagrejs/dagre';
import { boxAround } from '@/canvas/model/boxes';
import { createUnionFind } from '@/canvas/model/folds/unionFind';
import type { Box } from '@/canvas/model/geometry';
import { groupBy } from '@/common/groupBy';

export interface LayoutBox extends Box {
  id: string;
}

export interface LayoutGraph {
  /** The boxes to lay out. Unconnected ones will follow each other in this order. */
  boxes: LayoutBox[];
  /** Connections whose ends are both among the boxes. */
  links: [source: string, target: string][];
}

const gaps = { rank: 140, node: 70, component: 120 };
/** Beyond this, untangling takes many seconds, and a chain this long overflows the stack. */
const mostUntangled = 400;
const packedAspect = 16 / 9;

/** Keeps boxes that are linked to the same one in their given order, which the library would otherwise reverse. */
function siblingOrder({ boxes, links }: LayoutGraph): { left: string; right: string }[] {
  const places = new Map(boxes.map(({ id }, place) => [id, place]));
  const families = [
    ...[...groupBy(links, ([source]) => source).values()].map(family => family.map(([, target]) => target)),
    ...[...groupBy(links, ([, target]) => target).values()].map(family => family.map(([source]) => source)),
  ];
  return families.flatMap(family => {
    const sorted = [...new Set(family)].sort((a, b) => (places.get(a) ?? 0) - (places.get(b) ?? 0));
    return sorted.slice(1).map((right, index) => ({ left: sorted[index] as string, right }));
  });
}

function untangle(component: LayoutGraph): LayoutBox[] {
  const { boxes, links } = component;
  const graph = new Graph();
  graph.setGraph({ rankdir: 'LR', ranksep: gaps.rank, nodesep: gaps.node });
  for (const { id, width, height } of boxes) graph.setNode(id, { width, height });
  for (const [source, target] of links) graph.setEdge(source, target, {});
  layout(graph, { constraints: siblingOrder(component) });
  return boxes.map(box => {
    const { x, y } = graph.node(box.id);
    return { ...box, x: x - box.width / 2, y: y - box.height / 2 };
  });
}

/** Puts each box one column to the right of all boxes that feed it, however the lines cross. */
function inColumns({ boxes, links }: LayoutGraph): LayoutBox[] {
  const outputs = groupBy(links, ([source]) => source);
  const waiting = new Map(
    [...groupBy(links, ([, target]) => target)].map(([id, inputs]) => [id, inputs.length]),
  );
  const ranks = new Map<string, number>();
  const ready = new Set(boxes.map(({ id }) => id).filter(id => !waiting.has(id)));
  for (const id of ready) {
    for (const [, target] of outputs.get(id) ?? []) {
      ranks.set(target, Math.max(ranks.get(target) ?? 0, (ranks.get(id) ?? 0) + 1));
      waiting.set(target, (waiting.get(target) ?? 0) - 1);
      if (waiting.get(target) === 0) ready.add(target);
    }
  }
  const columns = [...groupBy(boxes, ({ id }) => ranks.get(id) ?? 0)].sort(([a], [b]) => a - b);
  const placed: LayoutBox[] = [];
  let x = 0;
  for (const [, column] of columns) {
    let y = 0;
    for (const box of column) {
      placed.push({ ...box, x, y });
      y += box.height + gaps.node;
    }
    x += Math.max(...column.map(({ width }) => width)) + gaps.rank;
  }
  return placed;
}

function componentsOf({ boxes, links }: LayoutGraph): LayoutGraph[] {
  const sets = createUnionFind();
  for (const [source, target] of links) sets.union(source, target);
  const linksOf = groupBy(links, ([source]) => sets.find(source));
  return [...groupBy(boxes, ({ id }) => sets.find(id))].map(([root, members]) => ({
    boxes: members,
    links: linksOf.get(root) ?? [],
  }));
}

function layOutComponent(component: LayoutGraph): LayoutBox[] {
  const { boxes, links } = component;
  if (boxes.length === 1) return boxes;
  return Math.max(boxes.length, links.length / 2) > mostUntangled
    ? inColumns(component)
    : untangle(component);
}

/** Connected boxes flow from left to right, as blocks that fill lines. The whole keeps its top left corner. */
export function layOutGraph(graph: LayoutGraph): LayoutBox[] {
  const corner = boxAround(graph.boxes);
  if (!corner) return [];
  const blocks = componentsOf(graph)
    .map(layOutComponent)
    .map(boxes => ({ boxes, bounds: boxAround(boxes) ?? corner }));
  const area = blocks.reduce(
    (sum, { bounds }) => sum + (bounds.width + gaps.component) * (bounds.height + gaps.component),
    0,
  );
  const lineWidth = Math.sqrt(area * packedAspect);
  let [x, y, lineHeight] = [0, 0, 0];
  return blocks.flatMap(({ boxes, bounds }) => {
    if (x > 0 && x + bounds.width / 2 > lineWidth)
      [x, y, lineHeight] = [0, y + lineHeight + gaps.component, 0];
    const [dx, dy] = [corner.x + x - bounds.x, corner.y + y - bounds.y];
    x += bounds.width + gaps.component;
    lineHeight = Math.max(lineHeight, bounds.height);
    return boxes.map(box => ({ ...box, x: Math.round(box.x + dx), y: Math.round(box.y + dy) }));
  });
}
