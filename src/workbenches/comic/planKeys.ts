/** The built-in prompt presets: bubbles with what is said, a narrator's words, or pictures that tell it alone. */
export const comicPlanKeys = ['single_dialogue', 'narration', 'silent'] as const;
export type ComicPlanKey = (typeof comicPlanKeys)[number];

export const isComicPlanKey = (key: string): key is ComicPlanKey =>
  (comicPlanKeys as readonly string[]).includes(key);

/** Projects may hold keys of other versions, or of the site. */
export function knownPlanKey(key: string | undefined): ComicPlanKey {
  const trimmed = key?.trim() ?? '';
  return isComicPlanKey(trimmed) ? trimmed : 'single_dialogue';
}
