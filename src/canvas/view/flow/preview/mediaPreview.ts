import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';

export interface PreviewRequest {
  url: string;
  isVideo: boolean;
  nodeId: string;
}

export const useMediaPreview = create<{ previewMedia: PreviewRequest | null }>(() => ({
  previewMedia: null,
}));

export const setPreviewMedia = (previewMedia: PreviewRequest | null) =>
  useMediaPreview.setState({ previewMedia });

/** Shows a node's film or picture over the whole window. Other nodes have nothing to show. */
export function openMediaPreview(nodeId: string): void {
  const node = openDocument.node(nodeId);
  const { video, image } = node && isContent(node) ? node.data : {};
  const url = video || image;
  if (url) setPreviewMedia({ url, isVideo: Boolean(video), nodeId });
}
