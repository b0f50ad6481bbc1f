import { useSyncExternalStore } from 'react';
import { isFoldable } from '@/canvas/model/folds/candidates';
import { isCollapsedFoldHost } from '@/canvas/model/folds/foldLinks';
import { nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { together } from '@/common/together';
import { expandSource } from '@/generation/launch/references/collectReferences';
import { toast } from '@/kit/dialogs/toast';
import { viewNeighbours } from '../../neighbours';
import { hasMedia } from './nodeTraits';

/** The facts of a node that the selection's bars need. */
export interface SelectedToolbarNode {
  id: string;
  type: CanvasNode['type'];
  parentId: string | null;
  hasVideo: boolean;
  hasMedia: boolean;
  /** Of a deck, that of the card on top. */
  videoUrl: string | undefined;
  /** Folding is offered when this holds for any selected node. */
  canFold: boolean;
}

export const selectedNodes = () => openDocument.selectedNodeIds.flatMap(id => openDocument.node(id) ?? []);

/** The selected nodes with media. A group stands for its members, and a deck for its cards, also in a group. */
export function selectedMedia() {
  const { nodes } = openDocument;
  const expanded = selectedNodes()
    .flatMap(node => expandSource(node, nodes, true, isContent))
    .flatMap(node => expandSource(node, nodes, true));
  return [...new Set(expanded)].filter(hasMedia);
}

function summarise(node: CanvasNode): SelectedToolbarNode {
  const shown = openDocument.node(viewNeighbours.resolveDeckFaceNode(node.id)) ?? node;
  const videoUrl = isContent(shown) ? shown.data.video : undefined;
  return {
    id: node.id,
    type: node.type,
    parentId: node.parentId ?? null,
    hasVideo: Boolean(videoUrl),
    hasMedia: hasMedia(node),
    videoUrl,
    canFold: isFoldable(node) || isCollapsedFoldHost(node, nodesById(openDocument.nodes)),
  };
}

let summary: SelectedToolbarNode[] = [];

function readSummary(): SelectedToolbarNode[] {
  const next = selectedNodes().map(summarise);
  if (!isEqual(next, summary)) summary = next;
  return summary;
}

function subscribe(listener: () => void) {
  return together(
    openDocument.subscribe('nodes', listener),
    openDocument.subscribe('selectedNodeIds', listener),
    viewNeighbours.onDeckTurned(listener),
  );
}

/** The selected nodes in the order of selection. The list stays the same object while no fact in it changes. */
export function useSelectedToolbarNodes(): SelectedToolbarNode[] {
  return useSyncExternalStore(subscribe, readSummary);
}

/** Hands the selected pictures and films to the collage. */
export function handleBatchCollage(onBatchCollage: (nodeIds: string[]) => void): void {
  const ids = selectedMedia()
    .filter(({ data }) => data.image || data.video || data.images?.length)
    .map(({ id }) => id);
  if (ids.length > 0) onBatchCollage(ids);
  else if (openDocument.selectedNodeIds.length > 0) toast.warning('请先选择包含图片或视频的节点');
}
