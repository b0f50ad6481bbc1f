import { parseCapsules } from '@/canvas/model/mentions/capsules';
import { isUsableText } from '@/common/texts';
import type { PromptFavorite } from '../plan/records';

/** Begins the id of a capsule that holds a marketplace template; the template's id follows. */
export const marketplaceCapsulePrefix = 'mkt:';

/** The kinds of plaza favourites whose body is a piece of prompt. */
const promptSlugs = ['library', 'style', 'function', 'filter', 'composition', 'camera'];

export interface PromptLibrary {
  entries?: readonly { id: string; prompt?: string; sourceTemplateId?: string }[];
  favorites?: readonly PromptFavorite[];
}

/** The given ids in their order, each once, without the empty ones. */
export function distinctIds(
  ...lists: readonly (readonly (string | null | undefined)[] | undefined)[]
): string[] {
  return [...new Set(lists.flatMap(list => list ?? []).filter(isUsableText))];
}

/** The marketplace templates whose words a prompt uses: their authors get a share of the run. */
export function collectMarketplaceTemplateIds(
  prompt: string,
  { entries = [], favorites = [] }: PromptLibrary,
): string[] {
  const occurs = (body: unknown) => isUsableText(body) && prompt.includes(body.trim());
  return distinctIds(
    parseCapsules(prompt).map(({ id }) =>
      id.startsWith(marketplaceCapsulePrefix)
        ? id.slice(marketplaceCapsulePrefix.length)
        : entries.find(entry => entry.id === id)?.sourceTemplateId,
    ),
    entries
      .filter(entry => entry.sourceTemplateId && occurs(entry.prompt))
      .map(entry => entry.sourceTemplateId),
    favorites
      .filter(favorite => promptSlugs.includes(favorite.type_slug ?? '') && occurs(favorite.prompt))
      .map(favorite => favorite.template_id),
  );
}
