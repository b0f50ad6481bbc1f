import type { CanvasNodeData } from './records';

/** The media that a node offers to others as a reference. */
export interface NodeMedia {
  video: string | null;
  audio: string | null;
  /** The image on show, where the node has several. */
  image: string | null;
}

const isAddress = (value: unknown): value is string => typeof value === 'string' && value !== '';

function shownImage(data: CanvasNodeData): string | undefined {
  const { images, selectedImageIndex, image, comicPages, panoramaSource } = data;
  const slots = Array.isArray(images) ? images : [];
  const pages: unknown[] = Array.isArray(comicPages) ? comicPages : [];
  const selected = slots[typeof selectedImageIndex === 'number' ? selectedImageIndex : 0];
  return [selected, ...slots, image, ...pages, panoramaSource].find(isAddress);
}

export function getNodeMedia(data: CanvasNodeData): NodeMedia {
  return {
    video: isAddress(data.video) ? data.video : null,
    audio: isAddress(data.audio) ? data.audio : null,
    image: shownImage(data) ?? null,
  };
}

/** The one medium that a node counts as: a picture beside a video or a sound is only its cover. */
export function getNodeMediaKind(data: CanvasNodeData): keyof NodeMedia | null {
  const media = getNodeMedia(data);
  return (['video', 'audio', 'image'] as const).find(kind => media[kind]) ?? null;
}
