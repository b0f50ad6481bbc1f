import { useSyncExternalStore } from 'react';
import { subscribeToNodes } from '@/canvas/model/hooks';
import { getNodeCaption } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { isEqual } from '@/canvas/model/plainValues';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { isHiddenRetouchDraft } from '@/canvas/model/retouchDrafts';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';

/** A picture of the canvas, as a workbench offers it. Its addresses are shown through `useDisplayMediaUrl`. */
export interface CanvasImageRef {
  id: string;
  nodeId: string;
  /** The thumbnail where there is one. */
  url: string;
  sourceUrl: string;
  displayName?: string;
  sourceLabel: string;
}

function canvasImagesOf(node: CanvasNode): CanvasImageRef[] {
  if (!isContent(node) || isHiddenRetouchDraft(node)) return [];
  const { image, images, thumbnail, video, audio } = node.data;
  const name = getNodeCaption(node.data) || undefined;
  const refOf = (id: string, address: string, displayName: string | undefined, small?: string) => {
    const sourceUrl = toDisplayMediaUrl(address);
    return {
      id: `${node.id}-${id}`,
      nodeId: node.id,
      url: toDisplayMediaUrl(small) || sourceUrl,
      sourceUrl,
      displayName,
      sourceLabel: '画布图片',
    };
  };
  // The thumbnail of a node with several pictures is that of the one saved last.
  if (images?.length)
    return images.flatMap((url, at) =>
      url ? refOf(`images-${at}`, url, name && `${name} - ${at + 1}`) : [],
    );
  return image && !video && !audio ? [refOf('image', image, name, thumbnail)] : [];
}

let known = { nodes: [] as readonly CanvasNode[], images: [] as CanvasImageRef[] };

/** All pictures on the canvas but hidden retouch drafts. Drags and progress leave the list the same object. */
export function getVisibleCanvasImages(): CanvasImageRef[] {
  const { nodes } = openDocument;
  if (nodes !== known.nodes) {
    const images = nodes.flatMap(canvasImagesOf);
    known = { nodes, images: isEqual(images, known.images) ? known.images : images };
  }
  return known.images;
}

export const useCanvasImages = () => useSyncExternalStore(subscribeToNodes, getVisibleCanvasImages);
