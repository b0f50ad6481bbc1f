import { create } from 'zustand';
import { pictureOrder, sendPicture } from '@/generation/panels/drawPicture';
import { isMadeFrom } from '@/generation/results/isMadeFrom';
import { humanizeErrorText } from '@/models/errors/errorText';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { takesReferences } from '../../pages/drawing/imageModel';
import { knownTask } from '../../pages/drawing/knownTask';
import { sheetOrderOf } from '../../pages/drawing/referenceSheet';
import { createComicLog, readComic } from '../../project/comicProject';
import { maskErrorText } from '../../project/maskErrorText';
import { comicParts, startComicRun, wishOf } from '../../project/runs';
import type { ComicAsset, ComicPlace } from '../../records';
import { comicPromptSet } from '../../story/promptSet';
import { isSheetOutdated, sheetInputsOf } from './sheetSource';
import { type SheetOutcome, sheetWork } from './sheetWork';

export const lacksSheet = ({ image }: Pick<ComicAsset, 'image'>): boolean => !image?.trim();

/** Why assets have no new sheet, by their ids. */
export const useSheetErrors = create<Record<string, string | undefined>>(() => ({}));

interface SheetRequest {
  /**
   * Draws only a sheet that is missing or outdated: a picture that the user has chosen meanwhile stays, and no page misses
   * the first one.
   */
  onlyOpen?: boolean;
  /** Orders nothing new: only fetches what was ordered before the studio's page was reloaded. */
  isResumed?: boolean;
  /** Texts for the log, which follow the asset's name. */
  words: { done?: string; failed: string };
}

/**
 * Draws one reference sheet and answers whether that has worked. Does nothing while the sheet is being drawn already.
 */
export async function drawSheet(
  place: ComicPlace,
  assetId: string,
  { onlyOpen = false, isResumed = false, words }: SheetRequest,
): Promise<boolean> {
  let isDrawn = true;
  const run = startComicRun<SheetOutcome>(
    sheetWork,
    { ...place, part: comicParts.sheet(assetId) },
    async ({ land, whenPresent, signal, pay }) => {
      const comic = readComic(await whenPresent());
      const asset = comic.assets.find(({ id }) => id === assetId);
      if (!asset || (onlyOpen && !lacksSheet(asset) && !isSheetOutdated(asset, comic))) return;
      // Where the asset awaits nothing any more, the user has chosen a picture since the order.
      const source = { image: isResumed && !asset.task ? undefined : asset.image?.trim() };
      const inputs = sheetInputsOf(asset, comic);
      const awaited =
        isResumed || isMadeFrom(asset.task?.drawnFrom ?? inputs, inputs) ? asset.task : undefined;
      let drawnFrom = awaited?.drawnFrom ?? inputs;
      const request = sheetOrderOf(asset, comic, comicPromptSet(comic));
      useSheetErrors.setState({ [assetId]: undefined });
      try {
        await pay(async orders => {
          const image = await (isResumed
            ? orders.collect(pictureOrder, knownTask(awaited))
            : orders.order(pictureOrder, {
                wish: wishOf(request),
                known: knownTask(awaited, comic),
                send(payment) {
                  drawnFrom = inputs;
                  return sendPicture(
                    {
                      ...payment,
                      async accepted(task) {
                        await payment.accepted(task);
                        if (!signal.aborted) await land({ assetId, source, task: { ...task, drawnFrom } });
                      },
                    },
                    request,
                  );
                },
              }));
          const isMissed = !onlyOpen && takesReferences(comic);
          const logs = words.done ? [createComicLog('success', `「${asset.name}」${words.done}`)] : [];
          await land({ assetId, source, image, drawnFrom, isMissed, logs });
        });
      } catch (error) {
        if (signal.aborted) return;
        isDrawn = false;
        useSheetErrors.setState({ [assetId]: humanizeErrorText(error) });
        await land({
          assetId,
          // The upstream itself says that the task has failed: there is no picture left to ask for.
          ...(hasTaskFailed(error) && { task: null }),
          logs: [createComicLog('warn', `「${asset.name}」${words.failed}：${maskErrorText(error)}`)],
        });
      }
    },
    { isResumed },
  );
  await run?.ended;
  return isDrawn;
}
