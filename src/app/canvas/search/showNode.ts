import { selectFoundNode } from '@/canvas/view/flow/selecting/clicks';
import { sendWindowEvent } from '@/common/windowEvents';

/** Goes to a node that the user was looking for, and near enough to recognise it. */
export function showNode(nodeId: string): void {
  selectFoundNode(nodeId);
  sendWindowEvent('orvex_focus_node', { nodeId, minZoom: 0.5 });
}
