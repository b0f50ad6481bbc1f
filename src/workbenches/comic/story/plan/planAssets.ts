import { withoutUndefined } from '@/canvas/model/nodeData';
import { comicId } from '../../project/comicProject';
import type { ComicAsset, ComicCharacter, ComicPage, ComicPlanFields } from '../../records';

/** What a text model has made of a story. */
export interface ComicPlan extends ComicPlanFields {
  title: string;
  characters: ComicCharacter[];
  pages: ComicPage[];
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
        description: known.description?.trim() ? known.description : (description ?? known.description),
        variationRule: known.variationRule?.trim()
          ? known.variationRule
          : (variationRule ?? known.variationRule),
      });
    }
  }
  return merged;
}
