import { isContainer } from '../plainValues';
import type { CanvasNode } from '../records';
import { noteVersion } from './ownWrites';

/** Stands in an entry for a picture, video or sound that is embedded in node data. */
interface StrippedMedia {
  __historyStrippedMedia: true;
  length: number;
}

const embeddedMediaLength = 8192;

/**
 * Entries hold the nodes themselves, since nodes are never changed in place. Only nodes with embedded media are held as
 * copies without them, so that megabytes of text don't count as history. Each copy leads back to its node, which is
 * what undo puts on the canvas again.
 */
const copies = new WeakMap<CanvasNode, CanvasNode>();
const originals = new WeakMap<CanvasNode, CanvasNode>();

/** Whether node data hold embedded media, remembered since moving a node doesn't touch its data. */
const embeddingData = new WeakMap<object, boolean>();

function isEmbeddedMedia(value: unknown): value is string {
  return typeof value === 'string' && value.length >= embeddedMediaLength && value.startsWith('data:');
}

function holdsMedia(value: unknown, seen: Set<object>): boolean {
  if (!isContainer(value)) return isEmbeddedMedia(value);
  if (seen.has(value)) return false;
  seen.add(value);
  return Object.values(value).some(inner => holdsMedia(inner, seen));
}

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

/** The node as an entry holds it. */
export function storeNode(node: CanvasNode): CanvasNode {
  noteVersion(node, node.data);
  let isEmbedding = embeddingData.get(node.data);
  if (isEmbedding === undefined) {
    isEmbedding = holdsMedia(node.data, new Set());
    embeddingData.set(node.data, isEmbedding);
  }
  if (!isEmbedding) return node;
  let copy = copies.get(node);
  if (!copy) {
    copy = { ...node, data: stripHistoryMedia(node.data) } as CanvasNode;
    copies.set(node, copy);
    originals.set(copy, node);
  }
  return copy;
}

export function restoreNode(stored: CanvasNode): CanvasNode {
  return originals.get(stored) ?? stored;
}
