import { hasNodeContent } from '../nodeContent';
import { openDocument } from '../openDocument';
import { type CanvasNode, isContent } from '../records';
import { copiedAlone } from './copyNode';

/**
 * Says how many copies of the open canvas will be run without the references that their originals have: cards that haven't
 * run, and the members of a group, which runs as a whole. Empty where there are none.
 */
export function describeLeftBehind(ids: readonly string[], verb: '复制' | '移动' | '保存'): string {
  const copied = new Set(ids);
  const runsAgain = (node: CanvasNode | undefined) =>
    node && isContent(node) && (copied.has(node.parentId ?? '') || !hasNodeContent(node.data));
  const alone = [...copiedAlone(copied, openDocument.connections)];
  const count = alone.filter(id => runsAgain(openDocument.node(id))).length;
  return count > 0 ? `${count} 个节点引用的素材没有一起${verb}` : '';
}
