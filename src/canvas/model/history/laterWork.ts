import { nodeKindFacts } from '../nodeKinds';
import { type CanvasNode, isGroup } from '../records';
import { isHiddenRetouchDraft } from '../retouchDrafts';
import { restoreNode } from './storedNodes';

/** What may be drawn over a picture, or prepared on it. */
const pictureWork = ['imageOverlay', 'elementEdit'];

/**
 * Whether something has been made in a node since this version of it, which is no step of the canvas: in its workbench, over
 * its picture, or out of that.
 */
export function hasLaterWork(version: CanvasNode, now: CanvasNode, nodes: readonly CanvasNode[]): boolean {
  if (isGroup(now)) return false;
  const kind = nodeKindFacts(now.data);
  const fields = kind?.isWorkbench ? [...kind.fields, ...pictureWork] : pictureWork;
  const { data } = restoreNode(version);
  return (
    fields.some(field => now.data[field] !== undefined && now.data[field] !== data[field]) ||
    nodes.some(node => node.data.retouchDraftOf === now.id && isHiddenRetouchDraft(node))
  );
}
