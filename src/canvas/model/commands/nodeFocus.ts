import { offerWindowEvent } from '@/common/windowEvents';
import { openDocument } from '../openDocument';
import { selectNodes } from './selectNodes';
import { isUnasked } from './unasked';

let pendingIds: readonly string[] = [];

/** Nodes that the canvas shows as soon as it is on screen. */
export const pendingFocusQueue = {
  set(nodeIds: readonly string[]): void {
    pendingIds = nodeIds;
  },
  consume(): readonly string[] {
    const ids = pendingIds;
    pendingIds = [];
    return ids;
  },
};

/**
 * Goes to a new node that the user has asked for, also one that its caller adds only after asking. Where he sees it anyway,
 * it is only marked.
 */
export function requestNodeFocus(nodeId: string, { select = false } = {}): void {
  if (isUnasked()) return;
  function focus() {
    if (!openDocument.node(nodeId)) return;
    if (select) selectNodes([nodeId]);
    if (!offerWindowEvent('orvex_focus_node', { nodeId, unlessNoticed: true }))
      pendingFocusQueue.set([nodeId]);
  }
  if (openDocument.node(nodeId)) focus();
  else setTimeout(focus);
}
