import type { ConsoleReferenceItem } from '../references/records';

type Snapshot = readonly Pick<ConsoleReferenceItem, 'kind' | 'nodeId'>[];

const watchedMs = 60_000;

const summary = (items: Snapshot) => items.map(({ kind, nodeId }) => `${kind}:${nodeId}`).join(' ');

/** A line for the log when references change soon after a run: it helps to tell what a surprising result was made of. */
export function describeReferenceDrift(
  before: Snapshot,
  after: Snapshot,
  sinceRunMs: number,
): string | undefined {
  if (sinceRunMs > watchedMs) return undefined;
  const missingIn = (others: Snapshot) => (item: Snapshot[number]) =>
    !others.some(other => other.nodeId === item.nodeId);
  const flipped = after.flatMap(({ nodeId, kind }) => {
    const old = before.find(item => item.nodeId === nodeId && item.kind !== kind);
    return old ? `${nodeId}:${old.kind}→${kind}` : [];
  });
  const changes = [
    ['同节点翻类', flipped.join(' ')],
    ['新增', summary(after.filter(missingIn(before)))],
    ['移除', summary(before.filter(missingIn(after)))],
  ].flatMap(([title, entries]) => (entries ? `${title}[${entries}]` : []));
  if (changes.length === 0) return undefined;
  const sides = `${summary(before) || '无'} → ${summary(after) || '无'}`;
  return [`运行后 ${(sinceRunMs / 1000).toFixed(1)}s`, sides, ...changes].join(' | ');
}
