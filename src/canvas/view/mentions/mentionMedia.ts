import type { CanvasNodeData } from '@/canvas/model/records';

export interface MentionMedia {
  kind: 'video' | 'audio' | 'image' | 'other';
  imageUrl?: string;
  videoUrl?: string;
}

/** The medium and the thumbnail that stand for a node in a list of things to mention. */
export function getMentionMedia(data: Partial<CanvasNodeData>): MentionMedia {
  const { video, audio, image, images, thumbnail, selectedImageIndex = 0, panoramaCover } = data;
  if (video) return { kind: 'video', videoUrl: video, imageUrl: thumbnail || undefined };
  if (audio) return { kind: 'audio' };
  const imageUrl =
    images?.[selectedImageIndex] || images?.[0] || (image && (thumbnail || image)) || panoramaCover;
  return imageUrl && typeof imageUrl === 'string' ? { kind: 'image', imageUrl } : { kind: 'other' };
}
