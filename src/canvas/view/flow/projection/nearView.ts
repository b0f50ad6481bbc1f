import type { Box } from '@/canvas/model/geometry';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { Layout, Link, Placed } from './layout';

/** The part of a layout that the node-graph kit gets. */
export interface Excerpt {
  placed: Placed[];
  links: Link[];
}

export type BoxOf = (item: Placed) => Box;

/** Whether a line between two boxes may cross an area. */
export function spans(a: Box, b: Box, area: Box): boolean {
  return (
    Math.min(a.x, b.x) < area.x + area.width &&
    Math.max(a.x + a.width, b.x + b.width) > area.x &&
    Math.min(a.y, b.y) < area.y + area.height &&
    Math.max(a.y + a.height, b.y + b.height) > area.y
  );
}

/** These nodes with the groups around them, in the order of the document. */
export function withAncestors(layout: Layout, ids: Iterable<string>): Placed[] {
  const wanted = new Set(ids);
  for (const id of wanted) {
    for (const ancestorId of layout.byId.get(id)?.ancestorIds ?? []) wanted.add(ancestorId);
  }
  return wanted.size === 0 ? [] : layout.placed.filter(({ id }) => wanted.has(id));
}

/**
 * The visible part of the canvas: the nodes in an area, and the connections that may cross it, with both their ends.
 */
export function excerptOf(layout: Layout, area: Box, boxOf: BoxOf, alsoIds: Iterable<string>): Excerpt {
  const ids = new Set(alsoIds);
  for (const item of layout.placed) if (overlaps(boxOf(item), area)) ids.add(item.id);
  const links = layout.links.filter(({ source, target }) => spans(boxOf(source), boxOf(target), area));
  for (const { source, target } of links) ids.add(source.id).add(target.id);
  return { placed: withAncestors(layout, ids), links };
}
