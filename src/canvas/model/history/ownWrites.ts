import { withData } from '../nodeData';
import type { CanvasNode, CanvasNodeData } from '../records';

/**
 * The history holds what the hand did. What comes by itself (a run's task, result or failure, a stored file) is noted here,
 * and whichever version of its node a step brings back gets it, if that version waits for the same run.
 */

interface Written {
  value: unknown;
  at: number;
}

interface Run {
  fields: Map<string, Written>;
  /** A run that is connected to again starts its clock anew. */
  goesOnAs?: number;
}

let clock = 0;
/** When a version was recorded first. By then it held all that had come. */
const recordedAt = new WeakMap<CanvasNodeData, number>();
const runs = new Map<string, Map<number, Run>>();

const startOf = ({ loadingStartedAt = 0 }: CanvasNodeData) => loadingStartedAt;

export function noteVersion({ data }: CanvasNode): void {
  if (!recordedAt.has(data)) recordedAt.set(data, clock);
}

/** Something has come to this node by itself. */
export function noteOwnWrite(nodeId: string, before: CanvasNodeData, after: CanvasNodeData): void {
  clock++;
  const ofNode = runs.get(nodeId) ?? new Map<number, Run>();
  runs.set(nodeId, ofNode);
  const run: Run = ofNode.get(startOf(before)) ?? { fields: new Map() };
  ofNode.set(startOf(before), run);
  for (const field of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (!Object.is(before[field], after[field])) run.fields.set(field, { value: after[field], at: clock });
  }
  if (startOf(after) !== startOf(before)) run.goesOnAs = startOf(after);
}

/** Another canvas has taken the place of the one before. */
export const forgetOwnWrites = () => runs.clear();

/** The run that a version waits for, or shows the result of, by the name that it has now. */
function runOf(nodeId: string, data: CanvasNodeData): number {
  let start = startOf(data);
  for (let run = runs.get(nodeId)?.get(start); run?.goesOnAs; run = runs.get(nodeId)?.get(start))
    start = run.goesOnAs;
  return start;
}

export const isSameRun = (a: CanvasNode, b: CanvasNode) => runOf(a.id, a.data) === runOf(b.id, b.data);

/** An older version with all that has come for its run since. */
export function withOwnWrites(version: CanvasNode): CanvasNode {
  const since = recordedAt.get(version.data) ?? clock;
  const news: Record<string, unknown> = {};
  let start: number | undefined = startOf(version.data);
  while (start !== undefined) {
    const run: Run | undefined = runs.get(version.id)?.get(start);
    for (const [field, { value, at }] of run?.fields ?? []) if (at > since) news[field] = value;
    start = run?.goesOnAs;
  }
  return Object.keys(news).length > 0 ? withData(version, news) : version;
}
