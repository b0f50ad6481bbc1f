import type { Box } from '@/canvas/model/geometry';
import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { getNodeCaption } from '@/canvas/model/nodeNames';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { getNodeAcceptedKinds } from '@/generation/rules/nodeModels';
import { lockedKindsOf } from '@/generation/rules/referenceAcceptance';
import { type ContentKind, selectionContentKind } from '../groups/selection/selectionSources';

/** A node in view. For a deck, `id` and `data` are those of the card on top. */
export interface ShownNode {
  id: string;
  data: CanvasNodeData;
  box: Box;
}

export interface PickCandidate extends Box {
  nodeId: string;
  label: string;
  state: 'available' | 'connected' | 'disabled';
}

export type SupportedKinds = Partial<Record<ContentKind, boolean>>;

export const picturesOnly: SupportedKinds = { image: true };

/** The kinds of references that a node takes: texts, and the media that its model and its locked task allow. */
export function referenceKindsOf({ data }: CanvasNode): SupportedKinds {
  const { kinds } = getNodeAcceptedKinds(data);
  const locked = lockedKindsOf(data);
  const takes = (kind: keyof typeof kinds) => kinds[kind] && locked?.[kind] !== false;
  return { text: true, image: takes('image'), video: takes('video'), audio: takes('audio') };
}

const labelOf = ({ name, ...data }: CanvasNodeData) =>
  getNodeCaption(isAutoNumberName(name ?? '') ? data : { ...data, name }) || '该节点';

export function buildPickCandidates(sources: {
  nodes: readonly ShownNode[];
  edges?: readonly CanvasConnection[];
  targetNodeId?: string;
  supportedKinds: SupportedKinds;
}): PickCandidate[] {
  const { nodes, edges = [], targetNodeId, supportedKinds } = sources;
  const inputIds = new Set(edges.filter(({ target }) => target === targetNodeId).map(({ source }) => source));
  const outputIds = new Set(
    edges.filter(({ source }) => source === targetNodeId).map(({ target }) => target),
  );
  return nodes
    .filter(({ id }) => id !== targetNodeId)
    .map(({ id, data, box }) => {
      const kind = selectionContentKind(data);
      const canServe = kind && supportedKinds[kind] && data.status !== 'loading' && !outputIds.has(id);
      // A reference can be taken back, also one that couldn't be made any more.
      const state = inputIds.has(id) ? 'connected' : canServe ? 'available' : 'disabled';
      return { ...box, nodeId: id, label: labelOf(data), state };
    });
}
