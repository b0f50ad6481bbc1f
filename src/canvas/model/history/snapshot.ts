import { oncePer } from '@/common/oncePer';
import { mapList } from '../lists';
import type { CanvasConnection, CanvasNode } from '../records';
import type { FullEntry } from './entries';
import { storeNode } from './storedNodes';

/** The largest canvas that is recorded whole, in characters of JSON. */
export const snapshotLimit = 64 * 1024 * 1024;

/** Characters that a node takes beside its data, and those that a connection takes. */
const nodeFrameSize = 300;
const connectionSize = 150;

/** About as long as the value is as JSON. Stops counting once it is over the limit. */
export function estimateJsonSize(value: unknown, counted = new Set<object>(), limit = snapshotLimit): number {
  if (value === null) return 4;
  if (typeof value === 'string') return value.length + 2;
  if (typeof value === 'number') return 16;
  if (typeof value === 'boolean') return 5;
  if (typeof value !== 'object') return 8;
  if (counted.has(value)) return 0;
  counted.add(value);
  let size = 2;
  for (const [key, inner] of Object.entries(value)) {
    const keySize = Array.isArray(value) ? 0 : key.length + 3;
    size += keySize + estimateJsonSize(inner, counted, limit) + 1;
    if (size > limit) break;
  }
  return size;
}

const dataSize = oncePer((data: object) => estimateJsonSize(data));

/** The canvas as an entry, whatever its size. */
export function createFullEntry(nodes: CanvasNode[], connections: CanvasConnection[]): FullEntry {
  return { kind: 'full', nodes: mapList(nodes, storeNode), connections };
}

/** The canvas as an entry with its size. Embedded media don't count, as entries hold none. */
export function createFullSnapshot(
  nodes: CanvasNode[],
  connections: CanvasConnection[],
): { snapshot: FullEntry; totalSize: number } {
  const snapshot = createFullEntry(nodes, connections);
  let totalSize = connections.length * connectionSize;
  for (const node of snapshot.nodes) totalSize += nodeFrameSize + dataSize(node.data);
  return { snapshot, totalSize };
}
