import { isUsableText } from '@/common/texts';
import type { CanvasNodeData } from './records';

/** Whether a node holds a result. */
export function hasNodeContent(data: CanvasNodeData): boolean {
  if (data.image || data.images?.some(Boolean) || data.video || data.audio || data.depthVideo) return true;
  const isFinishedText =
    data.mode === 'TEXT' && !data.configNode && data.status !== 'error' && data.status !== 'loading';
  return isFinishedText && isUsableText(data.prompt);
}

/**
 * Where a node keeps the words for its next run. One that has run keeps that run's prompt, so new words are a draft. That
 * also holds for running and failed nodes.
 */
export const nextPromptField = (data: CanvasNodeData) =>
  hasNodeContent(data) || (!data.configNode && data.apiModel) ? 'draftPrompt' : 'originalPrompt';

type ImageFields = Pick<CanvasNodeData, 'image' | 'images' | 'selectedImageIndex'>;

/** The chosen place in a node's list of images, always one that the list has. */
export function shownImageIndex({ images, selectedImageIndex = 0 }: ImageFields): number {
  return Math.max(0, Math.min(selectedImageIndex, (images?.length ?? 1) - 1));
}

/**
 * The stored original of the picture that a node shows: what is downloaded, edited and enlarged. A run of which one
 * picture survived is a list of one without `image`.
 */
export function shownImageOf(data: ImageFields): string | undefined {
  const chosen = data.images?.[shownImageIndex(data)];
  return (hasSeveralImages(data) ? chosen || data.image : data.image || chosen) || undefined;
}

/** With several images, `thumbnail`, `hash` and `localFilePath` belong to the one saved last, not to the one shown. */
export function hasSeveralImages({ images }: ImageFields): boolean {
  return (images?.length ?? 0) > 1;
}

export const hasMadeMedia = ({ image, images, video, audio }: CanvasNodeData): boolean =>
  Boolean(image || video || audio || images?.some(Boolean));

/** Places kept for images that are still being made count too. */
export function hasNodeMedia(data: CanvasNodeData): boolean {
  return Boolean(data.image || data.video || data.audio || data.images?.length);
}
