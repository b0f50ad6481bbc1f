import type { ComicAsset, ComicProject } from '../../records';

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
export function shownSource(asset: ComicAsset, comic: Pick<ComicProject, 'meta' | 'settings'>) {
  const { styleId, description, ratio } = sheetSourceOf(asset, comic);
  return { styleId, description, ratio };
}

/** Whether the sheet was drawn in another style, or from other words, than it would be now. */
export const isSheetOutdated = (asset: ComicAsset, comic: Pick<ComicProject, 'meta' | 'settings'>): boolean =>
  Boolean(asset.image?.trim() && asset.drawnFrom) &&
  !isStillSource(asset.drawnFrom ?? {}, sheetSourceOf(asset, comic));

/** Whether the asset is unchanged since a sheet was ordered for it, as far as that was noted. */
export function isStillSource(noted: Partial<SheetSource>, now: SheetSource): boolean {
  return Object.entries(noted).every(([field, value]) => now[field as keyof SheetSource] === value);
}
