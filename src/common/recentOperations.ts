/**
 * What the page was doing lately, by name. Work that may hold up a frame marks itself here; reports about slow frames
 * tell the names.
 */
export interface RecentOperation {
  name: string;
  /** On the clock of `performance.now()`. */
  at: number;
}

const kept = 30;
const operations: RecentOperation[] = [];

export function markOperation(name: string): void {
  operations.push({ name, at: performance.now() });
  if (operations.length > kept) operations.shift();
}

/** Oldest first. */
export function recentOperations(since = 0): RecentOperation[] {
  return operations.filter(operation => operation.at >= since);
}
