import { withoutUndefined } from '@/canvas/model/nodeData';
import { renamedStory } from '../../cast/references/renaming';
import { isToldByPicture } from '../../pages/prompt/pageCast';
import { comicId } from '../../project/comicProject';
import type { ComicAsset, ComicCharacter, ComicPage, ComicPlanFields } from '../../records';

/** What a text model has made of a story. */
export interface ComicPlan extends ComicPlanFields {
  title: string;
  characters: ComicCharacter[];
  pages: ComicPage[];
}

/**
 * The plan in the names that the cards have now. Somebody whom it lists by one of his names, or lets speak, may be called by
 * another in its texts; where it lists both, they are two. A place counts by a former name only where that is listed:
 * 新华书店 isn't the old 书店.
 */
export function inPresentNames(plan: ComicPlan, assets: readonly ComicAsset[]): ComicPlan {
  let told = plan;
  for (const { type, name, formerNames = [] } of assets) {
    const known = assets.flatMap(card => (card.type === type ? card.name.trim() : []));
    for (const former of formerNames) {
      const speakers = told.pages.flatMap(({ storyboard: { dialogueLines = [] } }) =>
        dialogueLines.map(({ speaker = '' }) => ({ type: 'character', name: speaker })),
      );
      const listed = [...mergePlanIntoAssets(told, []), ...speakers].flatMap(card =>
        card.type === type ? card.name : [],
      );
      const isListed = listed.includes(former);
      if (isListed === listed.includes(name.trim()) || known.includes(former)) continue;
      if (!isListed && type !== 'character') continue;
      const alike = [...known, ...listed];
      told = renamedStory(told, { from: former, to: name.trim(), alike, say: text => text });
    }
  }
  return told;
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
