import { oncePer } from '@/common/oncePer';
import { isContainer } from '../plainValues';
import type { CanvasNode } from '../records';
import { noteVersion } from './ownWrites';

/** Stands in an entry for a picture, video or sound that is embedded in node data. */
interface StrippedMedia {
  __historyStrippedMedia: true;
  length: number;
}

const embeddedMediaLength = 8192;

const originals = new WeakMap<CanvasNode, CanvasNode>();

function isEmbeddedMedia(value: unknown): value is string {
  return typeof value === 'string' && value.length >= embeddedMediaLength && value.startsWith('data:');
}

function holdsMedia(value: unknown, seen: Set<object>): boolean {
  if (!isContainer(value)) return isEmbeddedMedia(value);
  if (seen.has(value)) return false;
  seen.add(value);
  return Object.values(value).some(inner => holdsMedia(inner, seen));
}

/** Moving a node doesn't touch its data. */
const embedsMedia = oncePer((data: object) => holdsMedia(data, new Set()));

/** A copy in which placeholders stand for embedded media. An object that is met twice is copied once. */
export function stripHistoryMedia<Value>(value: Value, done = new Map<object, object>()): Value {
  if (isEmbeddedMedia(value)) {
    return { __historyStrippedMedia: true, length: value.length } satisfies StrippedMedia as Value;
  }
  if (!isContainer(value)) return value;
  const earlier = done.get(value);
  if (earlier) return earlier as Value;
  const copy = (Array.isArray(value) ? [] : {}) as Record<string, unknown>;
  done.set(value, copy);
  for (const [key, inner] of Object.entries(value)) copy[key] = stripHistoryMedia(inner, done);
  return copy as Value;
}

const withoutMedia = oncePer((node: CanvasNode) => {
  const copy = { ...node, data: stripHistoryMedia(node.data) } as CanvasNode;
  originals.set(copy, node);
  return copy;
});

/**
 * The node as an entry holds it: itself, since nodes are never changed in place. Only one with embedded media is held as a
 * copy without them, so that megabytes of text don't count as history. The copy leads back to its node, which is what undo
 * puts on the canvas again.
 */
export function storeNode(node: CanvasNode): CanvasNode {
  noteVersion(node, node.data);
  return embedsMedia(node.data) ? withoutMedia(node) : node;
}

export function restoreNode(stored: CanvasNode): CanvasNode {
  return originals.get(stored) ?? stored;
}
