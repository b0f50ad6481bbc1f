/** The built-in prompt presets: speech bubbles, a narrator, or pictures without words. */
export const comicPlanKeys = ['single_dialogue', 'narration', 'silent'] as const;
export type ComicPlanKey = (typeof comicPlanKeys)[number];

export const isComicPlanKey = (key: string): key is ComicPlanKey =>
  (comicPlanKeys as readonly string[]).includes(key);

/** The built-in preset for a stored key. Projects may hold keys of other versions, or of the site. */
export function knownPlanKey(key: string | undefined): ComicPlanKey {
  const trimmed = key?.trim() ?? '';
  return isComicPlanKey(trimmed) ? trimmed : 'single_dialogue';
}
