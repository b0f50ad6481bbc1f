import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import type { PictureTask } from '@/generation/panels/drawPicture';
import { addComicLogs, markGeneratedPagesStale } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import type { ComicAsset, ComicLogEntry } from '../../records';
import { isStillSource, type SheetSource, sheetSourceOf } from './sheetSource';

export interface SheetOutcome {
  assetId: string;
  /** The asset as it was when the sheet was ordered. An asset that has changed since takes no picture. */
  source?: Partial<SheetSource>;
  image?: string;
  drawnFrom?: ComicAsset['drawnFrom'];
  /** The order of the picture; null when nobody needs to ask for it any more. */
  task?: PictureTask | null;
  /** The user has asked for this picture: pages that were drawn without it are to be drawn again. */
  marksPages?: boolean;
  /** How a model describes the asset's style picture. */
  seen?: { styleImage: string; text: string };
  logs?: ComicLogEntry[];
}

/** Draws reference sheets. */
export const sheetWork = comicWork<SheetOutcome>({
  name: 'comic.sheet',
  merge(comic, { assetId, source = {}, image, drawnFrom, task, marksPages, logs, seen }) {
    let isTaken = false;
    const assets = mapList(comic.assets, asset => {
      if (asset.id !== assetId) return asset;
      if (seen) {
        return seen.styleImage === asset.styleImage ? { ...asset, styleDescription: seen.text } : asset;
      }
      if (!image && task === undefined) return asset;
      isTaken = isStillSource(source, sheetSourceOf(asset, comic));
      // The asset has changed since, so the picture ordered for it isn't wanted any more.
      if (!isTaken) return asset.task ? withoutUndefined({ ...asset, task: undefined }) : asset;
      return withoutUndefined({
        ...asset,
        ...(image && { image, drawnFrom, libraryAssetId: undefined }),
        task: image ? undefined : (task ?? undefined),
      });
    });
    if (image && !isTaken) return { assets };
    return {
      assets,
      logs: addComicLogs(comic.logs, logs),
      ...(image && marksPages && { pages: markGeneratedPagesStale(comic) }),
    };
  },
});
