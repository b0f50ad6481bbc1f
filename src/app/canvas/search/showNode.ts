import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { sendWindowEvent } from '@/common/windowEvents';

/**
 * Goes to a node that the user was looking for, and near enough to recognise it. It is selected: keys and tools would else
 * mean what is out of sight by then.
 */
export function showNode(nodeId: string): void {
  selectNodes(openDocument.node(nodeId)?.hidden ? [] : [nodeId]);
  sendWindowEvent('orvex_focus_node', { nodeId, minZoom: 0.5 });
}
