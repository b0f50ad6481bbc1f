import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { Card } from './card';
import { disconnect } from './references';

const unbound: CanvasNodeData = {
  extendSourceVideo: undefined,
  extendSourceNodeId: undefined,
  extendSourceName: undefined,
  extendClip: undefined,
  extendClipRange: undefined,
  extendSeedVideoSize: undefined,
  workbenchTaskType: undefined,
};

/** Makes an ordinary node of one that continues a film. As a step of its own an undo would bring back half of it. */
export function clearExtension(card: Card): void {
  const { extendSourceNodeId } = card.data();
  if (extendSourceNodeId) disconnect(card, extendSourceNodeId);
  card.patchNode(unbound, { recordHistory: false });
}

/** An undo or another connection may follow at once. */
const graceMs = 400;

/** A node that continues a film needs the connection with it. Answers how to stop. */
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

  const stops = [openDocument.subscribe('connections', check), card.store.subscribe(check)];
  check();
  return () => {
    clearTimeout(timer);
    for (const stop of stops) stop();
  };
}
