import { hasNodeContent, hasSeveralImages, shownImageOf } from './nodeContent';
import { getNodeCaption } from './nodeNames';
import type { CanvasNode, CanvasNodeData } from './records';

export type EmptyKind = 'empty-image' | 'empty-video' | 'empty-audio';

const emptyKindLabels: Record<EmptyKind, string> = {
  'empty-image': '图片节点',
  'empty-video': '视频节点',
  'empty-audio': '音频节点',
};

export interface NodePreview {
  id: string;
  kind: 'video' | 'image' | 'audio' | 'text' | EmptyKind | 'other';
  /** The picture to show. */
  src: string | null;
  label: string;
  loading: boolean;
  /** The address of a video or an audio. */
  media?: string;
  text?: string;
}

/** The medium that an empty node is meant for. */
function emptyKindOf({ configNode, mode }: CanvasNodeData): EmptyKind | null {
  if (!configNode) return null;
  if (mode === 'VIDEO') return 'empty-video';
  return mode === 'AUDIO' ? 'empty-audio' : 'empty-image';
}

export function getNodeLabel(node: CanvasNode): string {
  const data = node.data as CanvasNodeData;
  const emptyKind = emptyKindOf(data);
  return data.name || data.prompt?.slice(0, 20) || (emptyKind && emptyKindLabels[emptyKind]) || '节点';
}

/** For titles and messages: an imported file has the name that it has on the canvas. */
export const getNodeHeading = (node: CanvasNode): string => getNodeCaption(node.data) || getNodeLabel(node);

/** How a node looks in lists, menus and fold cards. */
export function getNodePreview(node: CanvasNode): NodePreview {
  const data = node.data as CanvasNodeData;
  const shared = { id: node.id, label: getNodeLabel(node), loading: data.status === 'loading' };
  const image = (!hasSeveralImages(data) && data.thumbnail) || shownImageOf(data);
  if (data.video) return { ...shared, kind: 'video', src: data.thumbnail || null, media: data.video };
  if (image) return { ...shared, kind: 'image', src: image };
  if (data.audio) return { ...shared, kind: 'audio', src: null, media: data.audio };
  if (data.mode === 'TEXT' && hasNodeContent(data)) {
    return { ...shared, kind: 'text', src: null, text: data.prompt ?? '' };
  }
  return { ...shared, kind: emptyKindOf(data) ?? 'other', src: null };
}
