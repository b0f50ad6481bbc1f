import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import type { PictureTask } from '@/generation/panels/drawPicture';
import { addComicLogs, hasGeneratedPages, markGeneratedPagesStale } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import type { ComicLogEntry } from '../../records';
import { isStillSource, type SheetSource, sheetSourceOf } from './sheetSource';

export interface SheetOutcome {
  assetId: string;
  /** An asset that has changed since is left alone. */
  source?: Partial<SheetSource>;
  image?: string;
  /** What was ordered; null when nobody needs to ask for it any more. */
  task?: PictureTask | null;
  /** The user has asked for this picture: pages that were drawn without it are to be drawn again. */
  marksPages?: boolean;
  logs?: ComicLogEntry[];
}

/** Draws reference sheets. */
export const sheetWork = comicWork<SheetOutcome>({
  name: 'comic.sheet',
  merge(comic, { assetId, source = {}, image, task, marksPages, logs }) {
    const assets = mapList(comic.assets, asset => {
      const isMeant = asset.id === assetId && (image || task !== undefined);
      if (!isMeant || !isStillSource(source, sheetSourceOf(asset, comic))) return asset;
      return withoutUndefined({
        ...asset,
        ...(image && { image, libraryAssetId: undefined }),
        task: image ? undefined : (task ?? undefined),
      });
    });
    const isTaken = assets !== comic.assets;
    if (image && !isTaken) return undefined;
    return {
      assets,
      logs: addComicLogs(comic.logs, logs),
      ...(image && marksPages && hasGeneratedPages(comic) && { pages: markGeneratedPagesStale(comic) }),
    };
  },
});
