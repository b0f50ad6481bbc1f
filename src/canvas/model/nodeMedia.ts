import { isFilledText, isUsableText } from '@/common/texts';
import { shownImageIndex } from './nodeContent';
import type { CanvasNodeData } from './records';

/** The media that a node offers to others as a reference. */
export interface NodeMedia {
  video: string | null;
  audio: string | null;
  /** The image on show, where the node has several. */
  image: string | null;
}

function shownImage(data: CanvasNodeData): string | undefined {
  const { images, selectedImageIndex, image, comicPages, panoramaSource } = data;
  const slots = Array.isArray(images) ? images : [];
  const pages: unknown[] = Array.isArray(comicPages) ? comicPages : [];
  const selected = slots[typeof selectedImageIndex === 'number' ? selectedImageIndex : 0];
  return [selected, ...slots, image, ...pages, panoramaSource].find(isFilledText);
}

export function getNodeMedia(data: CanvasNodeData): NodeMedia {
  return {
    video: isFilledText(data.video) ? data.video : null,
    audio: isFilledText(data.audio) ? data.audio : null,
    image: shownImage(data) ?? null,
  };
}

/** The one medium that a node counts as: a picture beside a video or a sound is only its cover. */
export function getNodeMediaKind(data: CanvasNodeData): keyof NodeMedia | null {
  const media = getNodeMedia(data);
  return (['video', 'audio', 'image'] as const).find(kind => media[kind]) ?? null;
}

/** The addresses that may be of the medium that a packed node's file fields name, the likeliest first. */
export function listPrimaryUrls(data: CanvasNodeData): string[] {
  const images = Array.isArray(data.images) ? data.images : [];
  const chosen = Math.max(0, Math.min(data.selectedImageIndex ?? 0, images.length - 1));
  const outputs = Array.isArray(data.comfyuiOutputAssets) ? data.comfyuiOutputAssets : [];
  const candidates = [
    data.image,
    images[chosen],
    ...images,
    data.video,
    data.audio,
    data.assetUrl,
    data.url,
    data.panoramaSource,
    data.wideImageSource,
    data.panoramaCover,
    data.director3dBackground,
    data.comfyuiInputImage,
    ...outputs.map(output => output?.url),
  ];
  return candidates.filter(isUsableText);
}

/** The medium whose file the user gets to see: of several pictures, the chosen one. */
export function locatedMedium(data: CanvasNodeData): { url: string; kind: keyof NodeMedia } | undefined {
  const seen = [
    data.images?.[shownImageIndex(data)],
    data.video,
    data.image,
    data.panoramaSource,
    data.wideImageSource,
    data.panoramaCover,
  ].find(isFilledText);
  if (seen) return { url: seen, kind: seen === data.video ? 'video' : 'image' };
  const heard = [data.audio, data.audioUrl].find(isFilledText);
  return heard ? { url: heard, kind: 'audio' } : undefined;
}
