import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { addComicLogs } from '../../project/comicProject';
import { missingPicture } from '../../project/madeFrom';
import { comicWork } from '../../project/patch';
import { withVersion } from '../../project/versions';
import type { ComicAsset, ComicLogEntry } from '../../records';
import { withSheet } from './sheetSource';

export interface SheetOutcome {
  assetId: string;
  /** The asset as it was when the sheet was ordered. One with another picture since keeps the sheet among its earlier ones. */
  source?: Pick<ComicAsset, 'image'>;
  image?: string;
  drawnFrom?: ComicAsset['drawnFrom'];
  /** The order of the picture; null when nobody needs to ask for it any more. */
  task?: ComicAsset['task'] | null;
  /** The user has asked for this very picture: pages that were drawn without one miss it. */
  isMissed?: boolean;
  /** How a model describes the asset's style picture. */
  seen?: { styleImage: string; text: string };
  logs?: ComicLogEntry[];
}

/** Draws reference sheets. */
export const sheetWork = comicWork<SheetOutcome>({
  name: 'comic.sheet',
  merge(comic, { assetId, source, image, drawnFrom, task, isMissed, logs, seen }) {
    let isTaken = false;
    let first: ComicAsset | undefined;
    const assets = mapList(comic.assets, asset => {
      if (asset.id !== assetId) return asset;
      if (seen) {
        return seen.styleImage === asset.styleImage ? { ...asset, styleDescription: seen.text } : asset;
      }
      if (!image && task === undefined) return asset;
      if (!image) return withoutUndefined({ ...asset, task: task ?? undefined });
      isTaken = !source || (source.image ?? '') === (asset.image?.trim() ?? '');
      if (!isTaken) {
        const history = withVersion(asset.history, { image, drawnFrom });
        return withoutUndefined({ ...asset, task: undefined, history });
      }
      const drawn = withSheet(asset, { image, drawnFrom });
      if (isMissed && !asset.image?.trim()) first = drawn;
      return drawn;
    });
    if (image && !isTaken) return { assets };
    return {
      assets,
      logs: addComicLogs(comic.logs, logs),
      ...(first && { pages: missingPicture({ ...comic, assets }, first) }),
    };
  },
});
