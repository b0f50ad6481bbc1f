import { withoutUndefined } from '@/canvas/model/nodeData';
import { isMadeFrom } from '@/generation/results/isMadeFrom';
import { withVersion } from '../../project/versions';
import type { ComicAsset, ComicProject, ComicSheetInputs, ComicVersion } from '../../records';

/** What can be seen on a reference sheet. */
export const sheetInputsOf = (
  { description = '', aspectRatio = '' }: ComicAsset,
  { meta }: Pick<ComicProject, 'meta'>,
): ComicSheetInputs => ({
  styleId: meta.styleId,
  description,
  ratio: aspectRatio.trim() || '16:9',
});

/** Whether the sheet was drawn in another style, or from other words, than it would be now. */
export const isSheetOutdated = (asset: ComicAsset, comic: Pick<ComicProject, 'meta'>): boolean =>
  Boolean(asset.image?.trim() && asset.drawnFrom) &&
  ![asset.drawnFrom, asset.chosenFor].some(
    inputs => inputs && isMadeFrom(inputs, sheetInputsOf(asset, comic)),
  );

export type ComicSheet = Pick<ComicAsset, 'image' | 'drawnFrom' | 'chosenFor' | 'libraryAssetId'>;

/** The asset with another picture, or with none. The one that gives way joins its history. */
export function withSheet(
  asset: ComicAsset,
  { image, drawnFrom, chosenFor, libraryAssetId }: ComicSheet,
  restored?: ComicVersion,
): ComicAsset {
  const { image: before = '', drawnFrom: inputs, libraryAssetId: libraryId } = asset;
  const replaced = before.trim() !== '' &&
    before !== image && { image: before, drawnFrom: inputs, libraryAssetId: libraryId };
  const isOwn = !restored && !drawnFrom;
  const history = withVersion(asset.history, replaced, restored, isOwn ? { source: '更换前' } : {});
  return withoutUndefined({
    ...asset,
    image,
    drawnFrom,
    chosenFor,
    libraryAssetId,
    task: undefined,
    history,
  });
}
