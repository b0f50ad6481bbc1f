import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { hasSeveralImages, shownImageIndex } from '@/canvas/model/nodeContent';
import { getNodeMedia, getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { type CanvasNode, type CanvasNodeData, type ContentNode, isContent } from '@/canvas/model/records';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import type { ConsoleReferenceItem } from '../records';

/** The name that the user gave to a node; nothing for a number that the canvas gave. */
function customNameOf({ name }: CanvasNodeData): string | undefined {
  const trimmed = name?.trim();
  return trimmed && !isAutoNumberName(trimmed) ? trimmed : undefined;
}

function referenceItem({ id, data }: ContentNode): ConsoleReferenceItem | undefined {
  const kind = getNodeMediaKind(data);
  const url = kind && getNodeMedia(data)[kind];
  if (!kind || !url) return undefined;
  // The thumbnail of a node with several images may show another one than is sent.
  const thumbnail = kind === 'image' && hasSeveralImages(data) ? undefined : data.thumbnail;
  return {
    kind,
    nodeId: id,
    url,
    previewUrl: thumbnail || url,
    displayName: getNodeDisplayName(data) || '未命名节点',
    autoName: data.autoName,
    customName: customNameOf(data),
    imageIndex: kind === 'image' ? shownImageIndex(data) : 0,
    removable: true,
  };
}

const described = new WeakMap<CanvasNodeData, ConsoleReferenceItem | undefined>();

/**
 * The reference item of a node; nothing for a node without a medium, or one that isn't on the canvas yet. Moving or
 * selecting a node leaves its item the same object.
 */
export function buildReferenceItem(node: CanvasNode | undefined): ConsoleReferenceItem | undefined {
  if (!node || !isContent(node) || isHiddenRetouchDraft(node)) return undefined;
  const known = described.get(node.data);
  if (known?.nodeId === node.id) return known;
  const item = referenceItem(node);
  described.set(node.data, item);
  return item;
}
