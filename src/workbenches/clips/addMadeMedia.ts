import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { autoNameSource, buildAutoName } from '@/canvas/model/commands/autoName';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { buildConnection } from '@/canvas/model/connections';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { placeNearAnchor } from '@/canvas/model/placement/placeNearAnchor';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, ContentNode, Size } from '@/canvas/model/records';
import { contentNode, selectsItself } from '@/canvas/view/results/besideSource';
import { madeFrom } from '@/canvas/view/results/derivedImages';
import { toAssetUrl } from '@/common/assetUrl';

export interface MadeMedium {
  kind: 'video' | 'audio';
  /** The path of the medium's file, as the host answers it. */
  path: string;
  /**
   * The feature that made the medium. The node is named after it and the source. Several of one feature are numbered.
   */
  feature: string;
  prompt: string;
  /** Further data for the node, such as a name of its own. */
  data?: CanvasNodeData;
  size?: Size;
}

interface Options {
  /** The nodes that the medium was made from; by default the source. */
  fedBy?: readonly string[];
  select?: boolean;
}

const modes = { video: 'VIDEO', audio: 'AUDIO' } as const;

/** Moves the view so that all these nodes are visible. */
function revealAll(nodes: readonly ContentNode[]) {
  const lefts = nodes.map(({ position }) => position.x);
  const tops = nodes.map(({ position }) => position.y);
  const [x, y] = [Math.min(...lefts), Math.min(...tops)];
  const right = Math.max(...nodes.map(({ position, width = 0 }) => position.x + width));
  const bottom = Math.max(...nodes.map(({ position, height = 0 }) => position.y + height));
  revealRect({ x, y, width: right - x, height: bottom - y });
}

/**
 * Adds nodes for media made on this machine, beside their source and connected with the nodes that they were made from.
 * They are an undo step when they are ready. Answers the new nodes' ids: none when the source is gone or the canvas is
 * read-only.
 */
export function addMadeMedia(
  sourceId: string,
  media: readonly MadeMedium[],
  { fedBy = [sourceId], select = false }: Options = {},
): string[] {
  const source = contentNode(sourceId);
  if (!source || media.length === 0 || isCanvasReadonly()) return [];
  const makers = [...new Set(fedBy)].flatMap(id => contentNode(id) ?? []);
  const added: ContentNode[] = [];
  const hidden: ContentNode[] = [];
  for (const medium of media) {
    const { kind, path, feature, prompt, data, size = newNodeSize } = medium;
    const alike = media.filter(other => other.feature === feature);
    const place = alike.length > 1 ? { index: alike.indexOf(medium) + 1, total: alike.length } : {};
    const nodes = [...openDocument.nodes, ...added];
    const { position, reveal } = placeNearAnchor({ nodes, anchorId: sourceId, block: size });
    const id = createNewNodeId();
    const made: CanvasNodeData = {
      mode: modes[kind],
      prompt,
      status: 'success',
      [kind]: toAssetUrl(path),
      localFilePath: path,
      ...data,
    };
    const autoName = buildAutoName({ feature, source: autoNameSource(source.data), ...place });
    const named = { autoName, ...madeFrom(makers, made, id) };
    const node = buildContentNode(position, withoutUndefined(named), { id, size });
    added.push(node);
    if (reveal) hidden.push(node);
  }
  const now = Date.now();
  const connections = added.flatMap(({ id }) => makers.map(maker => buildConnection(maker.id, id, now)));
  if (!addToCanvas({ nodes: added, connections, select: select && selectsItself(), byTool: true })) return [];
  if (hidden.length > 0) revealAll(hidden);
  return added.map(({ id }) => id);
}
