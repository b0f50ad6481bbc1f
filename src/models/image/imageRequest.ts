import { isFilledText } from '@/common/texts';
import type { ModelRequest } from '../contract/generationParams';

/** The reference images of a request, under whichever field its family names them. */
export function referenceImagesOf({ referenceImages, urls, image, images }: Partial<ModelRequest>): string[] {
  const lists = [referenceImages, urls, [image ?? []].flat(), images];
  const given = lists.map(list => (list ?? []).filter(isFilledText));
  return given.find(list => list.length > 0) ?? [];
}

/** How a log shows a prompt, which may be as long as a page. */
export const shortPrompt = (prompt: string) =>
  prompt.length > 80 ? `${prompt.slice(0, 80)}…(${prompt.length})` : prompt;
