import { withoutUndefined } from '@/canvas/model/nodeData';
import { isMadeFrom } from '@/generation/results/isMadeFrom';
import { withVersion } from '../../project/versions';
import type { ComicAsset, ComicProject, ComicSheetInputs, ComicVersion } from '../../records';

/** What a reference sheet is made from. */
export interface SheetSource {
  type: string;
  name: string;
  description: string;
  image: string;
  ratio: string;
  plan: string;
  styleId: string;
  imageModelId: string;
}

export const sheetSourceOf = (
  { type, name, description = '', image = '', aspectRatio = '' }: ComicAsset,
  { meta, settings }: Pick<ComicProject, 'meta' | 'settings'>,
): SheetSource => ({
  type,
  name,
  description,
  image: image.trim(),
  ratio: aspectRatio.trim() || '16:9',
  plan: meta.plan,
  styleId: meta.styleId,
  imageModelId: settings.imageModelId ?? '',
});

/** The part of the source that can be seen on the sheet. */
export function shownSource(
  asset: ComicAsset,
  comic: Pick<ComicProject, 'meta' | 'settings'>,
): ComicSheetInputs {
  const { styleId, description, ratio } = sheetSourceOf(asset, comic);
  return { styleId, description, ratio };
}

/** Whether the sheet was drawn in another style, or from other words, than it would be now. */
export const isSheetOutdated = (asset: ComicAsset, comic: Pick<ComicProject, 'meta' | 'settings'>): boolean =>
  Boolean(asset.image?.trim() && asset.drawnFrom) && !isMadeFrom(asset.drawnFrom, shownSource(asset, comic));

/** The asset with another picture, or with none. The one that gives way joins its history. */
export function withSheet(
  asset: ComicAsset,
  { image, drawnFrom, libraryAssetId }: Pick<ComicAsset, 'image' | 'drawnFrom' | 'libraryAssetId'>,
  source: string,
  restored?: ComicVersion,
): ComicAsset {
  const { image: before = '', drawnFrom: inputs, libraryAssetId: libraryId } = asset;
  const replaced = before.trim() !== '' &&
    before !== image && { image: before, drawnFrom: inputs, libraryAssetId: libraryId };
  const history = withVersion(asset.history, source, replaced, restored);
  return withoutUndefined({ ...asset, image, drawnFrom, libraryAssetId, task: undefined, history });
}

/** Whether the asset is unchanged since a sheet was ordered for it, as far as that was noted. */
export function isStillSource(noted: Partial<SheetSource>, now: SheetSource): boolean {
  return Object.entries(noted).every(([field, value]) => now[field as keyof SheetSource] === value);
}
