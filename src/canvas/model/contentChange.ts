import type { CanvasConnection, CanvasNode } from './records';

const transientNodeFields: ReadonlySet<string> = new Set([
  'selected',
  'dragging',
  'positionAbsolute',
  'measured',
]);
const transientConnectionFields: ReadonlySet<string> = new Set(['selected']);

function isSameItem(a: object, b: object, ignored: ReadonlySet<string>): boolean {
  if (a === b) return true;
  const keys = Object.keys(a).filter(key => !ignored.has(key));
  const otherKeys = Object.keys(b).filter(key => !ignored.has(key));
  return (
    keys.length === otherKeys.length &&
    keys.every(key => Object.hasOwn(b, key) && Object.is(a[key as keyof object], b[key as keyof object]))
  );
}

function isSameList(a: readonly object[], b: readonly object[], ignored: ReadonlySet<string>): boolean {
  return (
    a === b ||
    (a.length === b.length && a.every((item, index) => isSameItem(item, b[index] as object, ignored)))
  );
}

/** Whether nothing worth saving changed. Every real change makes new objects, so this looks no deeper than the fields. */
export function sameNodesIgnoringTransient(a: readonly CanvasNode[], b: readonly CanvasNode[]): boolean {
  return isSameList(a, b, transientNodeFields);
}

export function sameConnectionsIgnoringSelection(
  a: readonly CanvasConnection[],
  b: readonly CanvasConnection[],
): boolean {
  return isSameList(a, b, transientConnectionFields);
}
