import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { autoNameSource, buildAutoName } from '@/canvas/model/commands/autoName';
import { buildConnection } from '@/canvas/model/connections';
import { openDocument } from '@/canvas/model/openDocument';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNodeData, type ContentNode, isContent, type Size } from '@/canvas/model/records';
import { isTypingTarget } from '@/kit/keys';
import { isStillWriting } from '@/kit/turns';
import { canvasViewport } from '../flow/viewport/canvasViewport';

export function contentNode(id: string | undefined): ContentNode | undefined {
  const node = openDocument.node(id ?? '');
  return node && isContent(node) ? node : undefined;
}

export const autoNameFrom = (feature: string, source: ContentNode | undefined) =>
  buildAutoName({ feature, source: autoNameSource(source?.data) });

/**
 * Whether a new result may select itself. While the user writes, that would close a node's card, or take the references from
 * under the console's words.
 */
export const selectsItself = () =>
  !isStillWriting() &&
  !(isTypingTarget(document.activeElement) && canvasViewport.element()?.contains(document.activeElement));

interface BesideOptions {
  /** The function that made the node, which is named after it. */
  feature: string;
  id?: string;
  size?: Size;
  /** The nodes that feed the new one; the source when left out. */
  fedBy?: readonly string[];
  select?: boolean;
}

/** Adds a node next to the one that it comes from. Answers its id; nothing when the source is gone or the canvas read-only. */
export function addBesideSource(
  sourceId: string,
  data: CanvasNodeData,
  options: BesideOptions,
): string | undefined {
  const { feature, id, size = newNodeSize, fedBy = [sourceId], select = selectsItself() } = options;
  const source = contentNode(sourceId);
  if (!source || isCanvasReadonly()) return undefined;
  const { position, reveal } = placeNearAnchor({ anchorId: sourceId, block: size });
  const node = buildContentNode(position, { autoName: autoNameFrom(feature, source), ...data }, { id, size });
  const now = Date.now();
  const connections = [...new Set(fedBy)]
    .filter(contentNode)
    .map(from => buildConnection(from, node.id, now));
  addToCanvas({ nodes: [node], connections, select, byTool: true });
  if (select || reveal) revealRect({ ...size, ...position });
  return node.id;
}
