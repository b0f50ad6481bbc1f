import { textMark } from '@/common/fnv1a';
import { withData } from '../nodeData';
import { primaryMediaFields } from '../nodeFields';
import type { CanvasNode, CanvasNodeData } from '../records';

/**
 * The history holds what the hand did. What comes by itself (a run's task, result or failure, a stored file) is noted here,
 * and whichever version of its node a step brings back gets it, if it was meant for that version.
 */

/** The fields that were written for one run, or for one medium that was put there by hand. */
interface Arrivals {
  /** Marks of the media that the node showed before and after each write. */
  seen: Set<string>;
  fields: Map<string, { value: unknown; at: number }>;
}

let clock = 0;
/** When a version was recorded first. It holds all that had come by then. */
const recordedAt = new WeakMap<CanvasNodeData, number>();
/** The arrivals of each node, oldest first. */
const arrivals = new Map<string, Arrivals[]>();

/** Tells the media of one run, or those that were put there by hand, from all others. */
const mediaOf = (data: CanvasNodeData): string =>
  JSON.stringify(
    [data.loadingStartedAt, data.images, ...primaryMediaFields.map(field => data[field])],
    (_, value) => (typeof value === 'string' ? textMark(value) : value),
  );

export function noteVersion({ data }: CanvasNode): void {
  if (!recordedAt.has(data)) recordedAt.set(data, clock);
}

/** Something has come to this node by itself. */
export function noteOwnWrite(nodeId: string, before: CanvasNodeData, after: CanvasNodeData): void {
  clock++;
  const ofNode = arrivals.get(nodeId) ?? [];
  arrivals.set(nodeId, ofNode);
  let latest = ofNode.at(-1);
  const shown = mediaOf(before);
  if (!latest?.seen.has(shown)) {
    latest = { seen: new Set([shown]), fields: new Map() };
    ofNode.push(latest);
  }
  latest.seen.add(mediaOf(after));
  for (const field of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (!Object.is(before[field], after[field])) latest.fields.set(field, { value: after[field], at: clock });
  }
}

/** Forgets all arrivals, when another canvas takes the place of the one before. */
export const forgetOwnWrites = () => arrivals.clear();

/** An older version with all that has come for it since. */
export function withOwnWrites(version: CanvasNode): CanvasNode {
  const since = recordedAt.get(version.data) ?? clock;
  let node = version;
  for (const come of arrivals.get(version.id) ?? []) {
    if (!come.seen.has(mediaOf(node.data))) continue;
    const news = [...come.fields].filter(([, { at }]) => at > since);
    if (news.length > 0)
      node = withData(node, Object.fromEntries(news.map(([field, { value }]) => [field, value])));
  }
  return node;
}
