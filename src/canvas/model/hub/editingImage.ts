import type { CanvasNode } from '../records';

/** An image that is open in an image editor. */
export interface EditingImage {
  /** The AI retouch panel, on the whiteboard or on the object canvas; left out, the plain editor. */
  mode?: 'retouch-board' | 'retouch';
  nodeId?: string;
  imageUrl: string;
  sourceName?: string;
  /** What was drawn over the image when it was last open. */
  draft?: string;
  sourceTemplateId?: string;
}

export function buildEditingImage(request: {
  nodeId: string;
  imageUrl: string;
  node: CanvasNode | undefined;
  mode?: EditingImage['mode'];
}): EditingImage {
  const { nodeId, imageUrl, node, mode } = request;
  const { name, imageOverlay } = node?.data ?? {};
  return {
    nodeId,
    imageUrl,
    ...(mode && { mode }),
    ...(typeof name === 'string' && name && { sourceName: name }),
    ...(typeof imageOverlay === 'string' && imageOverlay && { draft: imageOverlay }),
  };
}
