import { clearedFields } from '@/canvas/model/nodeFields';
import { openDocument } from '@/canvas/model/openDocument';
import { together } from '@/common/together';
import type { Card } from './card';
import { disconnect } from './references';

/**
 * Turns a node that continues a film into an ordinary one. This is no undo step, as undoing that alone would restore
 * only half.
 */
export function clearExtension(card: Card): void {
  const { extendSourceNodeId } = card.data();
  if (extendSourceNodeId) disconnect(card, extendSourceNodeId);
  card.patchNode({ ...clearedFields('task'), extendSeedVideoSize: undefined }, { recordHistory: false });
}

/** The time to wait after a lost connection: an undo or a new connection may follow at once. */
const graceMs = 400;

/** Turns the node into an ordinary one when the connection to its film is lost. Answers how to stop. */
export function followExtensionSource(card: Card): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;

  function check() {
    const { clip } = card.store.getState();
    const source = clip?.kind === 'extend' ? clip.sourceNodeId : undefined;
    const isLost =
      source !== undefined &&
      !openDocument.connections.some(edge => edge.source === source && edge.target === card.nodeId);
    if (!isLost) {
      clearTimeout(timer);
      timer = undefined;
    } else timer ??= setTimeout(() => clearExtension(card), graceMs);
  }

  check();
  return together(openDocument.subscribe('connections', check), card.store.subscribe(check), () =>
    clearTimeout(timer),
  );
}
