import { originalityForAddedImage } from '@/canvas/model/originality/nodeOriginality';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { isAssetReference } from '@/common/assetUrl';
import { afterPaint } from '@/common/async';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { takePersistedImage } from '@/models/image/gemini/persistedImages';
import { describeMediaForLog } from '@/models/media/imageText';
import type { Book } from '@/orders/createBook';
import type { OrderRun } from '@/orders/run';
import { fileStorageService } from '@/storage/fileStorage';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import type { RunNodeData } from '../records';
import type { ResultMediaType } from '../runner/dispatchContract';
import { resolveActualResultId, slotIndexOf, slotResultId } from '../runner/resultIds';
import type { RunNodes } from '../runner/runNodes';
import type { TaskStates } from '../runner/taskState';
import { registerImage } from './mediaFiles';
import { type NodeFiles, shows } from './nodeFiles';

const log = createLog('generation');
const geminiLog = createLog('GeminiImage');

/** The fields of a run that are needed to store its result. */
export type ResultOrigin = Pick<RunNodeData, 'apiModel' | 'imageSize' | 'midjourney'>;

/** The run in the book of orders, which makes a file of its result. */
export type ShowingRun = Pick<OrderRun, 'keepShown'>;

interface Result {
  resultId: string;
  url: string;
  mediaType: ResultMediaType;
  origin: ResultOrigin;
}

interface Collaborators extends Pick<TaskStates, 'clearPersistedTaskState'> {
  nodes: RunNodes;
  files: NodeFiles;
  orders: Pick<Book, 'during'>;
  saveSoon(): void;
}

/** Logs the way of Gemini's pictures. They take more roads than any other, and the log shows where one was lost. */
function trace({ resultId, url, origin: { apiModel, imageSize = 'default' } }: Result, stage: string) {
  if (!apiModel.startsWith('gemini-')) return;
  geminiLog.info('[NodeResult]', stage, {
    model: apiModel,
    resultId,
    imageSize,
    media: describeMediaForLog(url),
  });
}

/** Shows a finished medium at once, and moves it into the storage root afterwards. */
export function createResultHandler({
  nodes,
  files,
  orders,
  clearPersistedTaskState,
  saveSoon,
}: Collaborators) {
  const placeOf = (resultId: string) => {
    const id = resolveActualResultId(resultId);
    return { projectId: nodes.projectOf(id), id, part: resultId };
  };

  function show({ resultId, url, mediaType, origin: { midjourney } }: Result) {
    const nodeId = resolveActualResultId(resultId);
    const slot = slotIndexOf(resultId);
    const data = nodes.read(nodeId);
    const withMedium = { originality: data?.originality, [mediaType]: url };
    nodes.write(nodeId, {
      [slot === undefined ? mediaType : `images.${slot}`]: url,
      originality: originalityForAddedImage(withMedium, nodeId, data?.loadingStartedAt || Date.now()),
      status: 'success',
      progress: 100,
      ...clearedErrorFields,
      ...(midjourney && { midjourney }),
    });
  }

  /** The host has stored it already. */
  async function registerHostImage(result: Result) {
    const { resultId, url } = result;
    const stored = takePersistedImage(url);
    if (!stored) return;
    const nodeId = resolveActualResultId(resultId);
    const isHeld = () => shows(nodes.read(nodeId), url);
    const { localFilePath, hash, thumbnail } = stored;
    if (isHeld()) nodes.write(nodeId, { localFilePath, hash, ...(thumbnail && { thumbnail }) });
    trace(result, 'main-process-asset-applied');
    await registerImage(stored).then(
      assetId => isHeld() && nodes.write(nodeId, { assetId }),
      error => log.error('[gemini-asset] 资产元数据登记失败:', error),
    );
  }

  async function store(result: Result, run: ShowingRun) {
    const { resultId, url, mediaType: kind, origin } = result;
    if (isAssetReference(url)) return registerHostImage(result);
    const hasFiles = fileStorageService.isFileSystemAvailable();
    const medium = { resultId, kind, shown: url, url, model: origin.apiModel };
    if (isWebAddress(url)) await run.keepShown(files.shownFile, medium);
    // The bytes came with the answer. They are sent off once they show.
    else if (hasFiles) await afterPaint().then(() => files.fetchFile(medium, placeOf(resultId)));
    const isStored = !nodes.read(resolveActualResultId(resultId))?.mediaUnstored;
    trace(result, isStored ? 'filesystem-save-success' : 'filesystem-save-fallback');
  }

  return {
    /** Ends when the medium shows; for a video, when it is stored too. Storing never fails a run. */
    async handleTaskResult(
      run: ShowingRun,
      resultId: string,
      url: string,
      mediaType: ResultMediaType,
      origin: ResultOrigin,
    ): Promise<void> {
      const result = { resultId, url, mediaType, origin };
      if (isWebAddress(url)) arrivingMedia.add(url);
      show(result);
      trace(result, 'preview-write');
      clearPersistedTaskState(resultId, mediaType === 'video');
      const storing = nodes.during(resolveActualResultId(resultId), () =>
        store(result, run)
          .catch(error => log.error('媒体后台落盘失败:', error))
          .finally(() => {
            arrivingMedia.endTry(url);
            saveSoon();
          }),
      );
      if (mediaType === 'video') await storing;
    },

    /** Stores the audio that a node holds under this address. False while it stays where it is. */
    persistAudioToNode: (nodeId: string, url: string, run?: ShowingRun): Promise<boolean> =>
      nodes.during(nodeId, async () => {
        if (!url || isAssetReference(url) || !fileStorageService.isFileSystemAvailable()) return false;
        const place = nodes.read(nodeId)?.otherAudioUrls?.indexOf(url) ?? -1;
        const resultId = slotResultId(nodeId, place + 1);
        const medium = { resultId, kind: 'audio' as const, shown: url, url };
        const keep = (by: ShowingRun) => by.keepShown(files.shownFile, medium);
        const options = { signal: new AbortController().signal, isResumed: true };
        if (run) await keep(run);
        else await orders.during({ ...placeOf(nodeId), part: 'file' }, options, keep);
        return isAssetReference(nodes.read(nodeId)?.audio ?? '');
      }),
  };
}

export type ResultHandler = ReturnType<typeof createResultHandler>;
