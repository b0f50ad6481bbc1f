import { withoutUndefined } from '@/canvas/model/nodeData';
import { withOtherName } from '../../cast/references/renaming';
import { isToldByPicture } from '../../pages/prompt/pageCast';
import { comicId, createComicProject } from '../../project/comicProject';
import type { ComicAsset, ComicCharacter, ComicPage, ComicPlanFields, ComicProject } from '../../records';

/** What a text model has made of a story. */
export interface ComicPlan extends ComicPlanFields {
  title: string;
  characters: ComicCharacter[];
  pages: ComicPage[];
}

/**
 * The plan in the names that the cards have now, since its story may still use a former one. Where it has both names, they
 * are two.
 */
export function inPresentNames(plan: ComicPlan, assets: readonly ComicAsset[]): ComicPlan {
  const { title, pages, characters, ...fields } = plan;
  let told: ComicProject = {
    ...createComicProject(),
    pages,
    characters,
    meta: { ...createComicProject().meta, ...fields, title, plannedTitle: title },
  };
  const planned = mergePlanIntoAssets(plan, []);
  for (const card of assets) {
    const isCalled = (called: string) =>
      planned.some(({ type, name }) => type === card.type && name === called);
    for (const former of card.formerNames ?? []) {
      if (isCalled(former) && isCalled(card.name)) continue;
      const others = planned.filter(({ name }) => name !== former);
      const known = { ...told, assets: [...assets, ...others] };
      told = { ...told, ...withOtherName(known, { ...card, name: former }, card.name) };
    }
  }
  const { meta } = told;
  return {
    ...plan,
    title: meta.title,
    outline: meta.outline,
    worldAnchors: meta.worldAnchors,
    pages: told.pages,
    characters: told.characters,
  };
}

type AssetFacts = Pick<ComicAsset, 'type' | 'name' | 'description' | 'variationRule'>;

/** Adds the plan's characters, places and things to the assets. Existing assets stay and keep their descriptions. */
export function mergePlanIntoAssets(
  { characters, worldAnchors = [] }: Pick<ComicPlan, 'characters' | 'worldAnchors'>,
  assets: readonly ComicAsset[],
): ComicAsset[] {
  const named: AssetFacts[] = [
    ...characters.map(({ name, description, role }) => ({
      type: 'character' as const,
      name: name.trim(),
      description: description?.trim() || role?.trim(),
    })),
    ...worldAnchors.filter(anchor => typeof anchor === 'object'),
  ];
  const merged = [...assets];
  for (const { type, name, description, variationRule } of named) {
    const place = merged.findIndex(asset => asset.type === type && asset.name.trim() === name);
    const known = merged[place];
    if (!known)
      merged.push(withoutUndefined({ id: comicId('asset'), type, name, description, variationRule }));
    else {
      merged[place] = withoutUndefined({
        ...known,
        description:
          known.description?.trim() || isToldByPicture(known)
            ? known.description
            : (description ?? known.description),
        variationRule: known.variationRule?.trim()
          ? known.variationRule
          : (variationRule ?? known.variationRule),
      });
    }
  }
  return merged;
}
