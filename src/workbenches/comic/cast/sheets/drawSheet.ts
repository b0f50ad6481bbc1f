import { create } from 'zustand';
import {
  collectPicture,
  isPictureTask,
  type PictureOrder,
  type PictureTask,
} from '@/generation/panels/drawPicture';
import { humanizeErrorText } from '@/models/errors/errorText';
import { isOfOtherAccount } from '@/models/tasks/storedTask';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { unmarkOutcome } from '@/models/transport/deliveryOutcome';
import { mayBeCharged } from '@/models/transport/failure';
import { generateReferenceSheet } from '../../pages/drawing/referenceSheet';
import { createComicLog, readComic } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { comicParts, startComicRun } from '../../project/runs';
import type { ComicAsset, ComicPlace, ComicProject } from '../../records';
import { comicPromptSet } from '../../story/promptSet';
import { sheetSourceOf } from './sheetSource';
import { sheetWork } from './sheetWork';

export const lacksSheet = ({ image }: Pick<ComicAsset, 'image'>): boolean => !image?.trim();

/** Why assets have no new sheet, by their ids. */
export const useSheetErrors = create<Record<string, string | undefined>>(() => ({}));

/** Sheets that may have been charged although none came. Only the user orders them again. */
const lostSheets = new Set<string>();
export const isLostSheet = (assetId: string): boolean => lostSheets.has(assetId);

/** What was ordered before comes first: it is paid for. */
function sheetOf(asset: ComicAsset, comic: ComicProject, options: Pick<PictureOrder, 'onTask' | 'place'>) {
  const { task, id } = asset;
  if (isPictureTask(task) && !isOfOtherAccount(task)) {
    return collectPicture(task, { ...options, resultId: id });
  }
  return generateReferenceSheet(asset, comic, comicPromptSet(comic), options);
}

/** The work's outcome, unless nobody wants it any more by then. */
const unlessStopped = <Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> =>
  Promise.race([
    work,
    new Promise<never>((_, reject) =>
      signal.addEventListener('abort', () => reject(signal.reason), { once: true }),
    ),
  ]);

interface SheetRequest {
  /** Of assets that have none: then it never replaces what the user has chosen meanwhile. */
  onlyMissing?: boolean;
  /** For the log, after the asset's name. */
  words: { done?: string; failed: string };
}

/** Draws one reference sheet and answers whether that has worked. Nothing happens while it is being drawn already. */
export async function drawSheet(
  place: ComicPlace,
  assetId: string,
  { onlyMissing = false, words }: SheetRequest,
): Promise<boolean> {
  let isDrawn = true;
  const part = comicParts.sheet(assetId);
  const run = startComicRun(sheetWork, { ...place, part }, async ({ land, whenPresent, signal }) => {
    const comic = readComic(await whenPresent());
    const asset = comic.assets.find(({ id }) => id === assetId);
    if (!asset || (onlyMissing && !lacksSheet(asset))) return;
    const source = onlyMissing ? { image: '' } : sheetSourceOf(asset, comic);
    useSheetErrors.setState({ [assetId]: undefined });
    lostSheets.delete(assetId);
    let isOrdered = isPictureTask(asset.task);
    function onTask(task: PictureTask) {
      isOrdered = true;
      if (!signal.aborted) void land({ assetId, source, task });
    }
    try {
      const image = await unlessStopped(sheetOf(asset, comic, { place, onTask }), signal);
      const logs = words.done ? [createComicLog('success', `「${asset.name}」${words.done}`)] : [];
      await land({ assetId, source, image, marksPages: !onlyMissing, logs });
    } catch (error) {
      if (signal.aborted) return;
      isDrawn = false;
      const hasFailed = hasTaskFailed(error);
      // What is known can be asked for again: the user needn't wonder whether it was paid for.
      if (isOrdered && !hasFailed) unmarkOutcome(error);
      if (mayBeCharged(error)) lostSheets.add(assetId);
      useSheetErrors.setState({ [assetId]: humanizeErrorText(error) });
      await land({
        assetId,
        // The upstream's own word: there is nothing left to ask for.
        ...(hasFailed && { task: null }),
        logs: [createComicLog('warn', `「${asset.name}」${words.failed}：${maskErrorText(error)}`)],
      });
    }
  });
  await run?.ended;
  return isDrawn;
}
