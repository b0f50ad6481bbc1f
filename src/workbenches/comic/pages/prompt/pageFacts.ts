import type { ComicAsset, ComicCharacter, ComicPage } from '../../records';
import { clean } from './texts';

/** All that a page says about itself. Whatever name occurs in it is on the page. */
export function pageTextOf({ storyboard, prompt }: Pick<ComicPage, 'storyboard' | 'prompt'>): string {
  const { scene, focus, composition, narration, dialogue, emotion } = storyboard;
  return [scene, focus, composition, narration, dialogue, prompt, emotion].map(text => text ?? '').join(' ');
}

export const appearanceFields = [
  'face',
  'eyes',
  'hair',
  'upperWear',
  'lowerWear',
  'body',
  'temperament',
] as const;

export function describeCharacter({ description, appearance }: ComicCharacter): string {
  if (description?.trim()) return description.trim();
  return appearanceFields
    .map(field => clean(appearance?.[field]))
    .filter(Boolean)
    .join('，');
}

/** Those that are named on the page first, the others after them. */
export function namedFirst(assets: readonly ComicAsset[], pageText: string): ComicAsset[] {
  const isNamed = ({ name }: ComicAsset) => pageText.includes(clean(name));
  return [...assets.filter(isNamed), ...assets.filter(asset => !isNamed(asset))];
}
