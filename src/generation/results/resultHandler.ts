import { originalityForAddedImage } from '@/canvas/model/originality/nodeOriginality';
import type { CanvasNodeData } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { isAssetReference } from '@/common/assetUrl';
import { afterPaint } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { takePersistedImage } from '@/models/image/gemini/persistedImages';
import { describeMediaForLog } from '@/models/media/imageText';
import { isWebAddress, mediaUrlToBlob } from '@/models/media/loadMedia';
import { fileStorageService } from '@/storage/fileStorage';
import { audioManager } from '@/storage/services';
import type { NodePatch, RunNodeData } from '../records';
import type { ResultMediaType } from '../runner/dispatchContract';
import { downloadHeadersFor } from '../runner/modelAccess';
import { resolveActualResultId, slotIndexOf } from '../runner/resultIds';
import type { RunNodes } from '../runner/runNodes';
import type { TaskStates } from '../runner/taskState';
import { arrivingMedia } from './arrivingMedia';
import { captureVideoFrame } from './captureVideoFrame';
import {
  copyAudioToStorageRoot,
  generateAndSaveThumbnail,
  registerImage,
  saveToFileSystem,
} from './mediaFiles';
import { unstoredMedia } from './unstoredMedia';

const log = createLog('generation');
const geminiLog = createLog('GeminiImage');

/** What storing a result needs to know of its run. */
export type ResultOrigin = Pick<RunNodeData, 'apiModel' | 'imageSize' | 'midjourney'>;

interface Result {
  resultId: string;
  url: string;
  mediaType: ResultMediaType;
  origin: ResultOrigin;
  apiKey: string;
}

interface Collaborators extends Pick<TaskStates, 'clearPersistedTaskState'> {
  nodes: RunNodes;
  saveSoon(): void;
}

/** These pictures take more roads than any other; the log tells which one a missing picture took. */
function trace({ resultId, url, origin: { apiModel, imageSize = 'default' } }: Result, stage: string) {
  if (!apiModel.startsWith('gemini-')) return;
  geminiLog.info('[NodeResult]', stage, {
    model: apiModel,
    resultId,
    imageSize,
    media: describeMediaForLog(url),
  });
}

/** The patch key under which a node holds an address now; nothing once it has been replaced. */
export function fieldHolding(
  data: CanvasNodeData | undefined,
  url: string,
  kind: 'image' | 'video' | 'audio',
  slot?: number,
) {
  if (slot === undefined) return data?.[kind] === url ? kind : undefined;
  const images = data?.images ?? [];
  // Saving closes up empty slots, so a picture may have moved.
  const place = images[slot] === url ? slot : images.indexOf(url);
  return place < 0 ? undefined : `images.${place}`;
}

/** Shows a finished medium at once, and moves it into the storage root afterwards. */
export function createResultHandler({ nodes, clearPersistedTaskState, saveSoon }: Collaborators) {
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

  /**
   * The run is over by now, and the node may have been run again or have got its last word. So this writes nothing but
   * the medium and its file, and only while the node still holds that medium.
   */
  function amend({ resultId, mediaType }: Result, held: string, fields: NodePatch, url = held) {
    const nodeId = resolveActualResultId(resultId);
    const field = fieldHolding(nodes.read(nodeId), held, mediaType, slotIndexOf(resultId));
    if (field) nodes.write(nodeId, { [field]: url, ...fields });
  }

  async function registerHostImage(result: Result) {
    const stored = takePersistedImage(result.url);
    if (!stored) return;
    const { localFilePath, hash, thumbnail } = stored;
    amend(result, result.url, { localFilePath, hash, ...(thumbnail && { thumbnail }) });
    trace(result, 'main-process-asset-applied');
    await registerImage(stored).then(
      assetId => amend(result, result.url, { assetId }),
      error => log.error('[gemini-asset] 资产元数据登记失败:', error),
    );
  }

  /** Should the project be closed before the medium is a file, it is fetched all the same. */
  function noteLink({ resultId, url, mediaType, origin }: Result, startedAt: number) {
    const nodeId = resolveActualResultId(resultId);
    const projectId = nodes.projectOf(nodeId);
    if (projectId) {
      unstoredMedia.note({ url, kind: mediaType, projectId, nodeId, apiModel: origin.apiModel, startedAt });
    }
  }

  async function keepUnstored(result: Result) {
    const { url, mediaType } = result;
    noteLink(result, 0);
    const hasFiles = fileStorageService.isFileSystemAvailable();
    // Whoever looks after the open project's remote media tries again. An object URL would end with the page.
    if (isWebAddress(url)) amend(result, url, { mediaUnstored: true });
    else if (hasFiles && mediaType === 'image') {
      const kept = url.startsWith('blob:') ? await blobToDataUrl(await mediaUrlToBlob(url)) : url;
      amend(result, url, { mediaUnstored: true }, kept);
    }
    trace(result, hasFiles ? 'filesystem-save-fallback' : 'no-filesystem-fallback');
    if (mediaType === 'video') {
      const thumbnail = await captureVideoFrame(url);
      if (thumbnail) amend(result, url, { thumbnail });
    }
  }

  /** Moves the medium into a file. Answers what is left to do, which nobody waits for. */
  async function store(result: Result): Promise<() => Promise<void>> {
    const { resultId, url, mediaType, origin, apiKey } = result;
    if (isAssetReference(url)) return () => registerHostImage(result);
    if (!fileStorageService.isFileSystemAvailable()) return () => keepUnstored(result);
    const isRemote = isWebAddress(url);
    // Before a large picture's bytes are sent off.
    if (!isRemote) await afterPaint();
    // The host can't read the page's object URLs.
    const source = url.startsWith('blob:') ? await blobToDataUrl(await mediaUrlToBlob(url)) : url;
    const headers = isRemote ? downloadHeadersFor(url, origin.apiModel, apiKey) : undefined;
    const saved = await saveToFileSystem(resultId, source, mediaType, headers);
    if (!saved.success) return () => keepUnstored(result);
    unstoredMedia.forget(url);

    const { assetUrl, localFilePath, hash, assetId } = saved;
    const sourceUrl = isRemote && slotIndexOf(resultId) === undefined ? url : undefined;
    const file = { localFilePath, hash, assetId, sourceUrl };
    const makeThumbnail = () => generateAndSaveThumbnail(saved, mediaType);
    trace(result, 'filesystem-save-success');
    // A picture changes its address together with its thumbnail, or its node would be blank in between.
    if (mediaType === 'image')
      return async () => amend(result, url, { ...file, ...(await makeThumbnail()) }, assetUrl);
    amend(result, url, file, assetUrl);
    return async () => amend(result, assetUrl, { ...(await makeThumbnail()) });
  }

  return {
    /** Ends when the medium shows; for a video, when it is stored too. Storing never fails a run. */
    async handleTaskResult(
      resultId: string,
      url: string,
      mediaType: ResultMediaType,
      origin: ResultOrigin,
      apiKey: string,
    ): Promise<void> {
      const result = { resultId, url, mediaType, origin, apiKey };
      if (!isAssetReference(url)) arrivingMedia.add(url);
      show(result);
      noteLink(result, Date.now());
      trace(result, 'preview-write');
      clearPersistedTaskState(resultId, mediaType === 'video');
      const storing = store(result).catch(error => {
        log.error('媒体后台落盘失败:', error);
        return () => keepUnstored(result);
      });
      void nodes.during(resolveActualResultId(resultId), async () => {
        await (await storing)().finally(() => arrivingMedia.delete(url));
        saveSoon();
      });
      if (mediaType === 'video') await storing;
    },

    /** Stores the audio that a node holds under this address. False when it stays where it is. */
    persistAudioToNode: (nodeId: string, url: string): Promise<boolean> =>
      nodes.during(nodeId, async () => {
        if (!url || isAssetReference(url) || !fileStorageService.isFileSystemAvailable()) return false;
        const audio = await audioManager.saveAudioAsset(url).catch(() => '');
        if (!isAssetReference(audio)) {
          const data = nodes.read(nodeId);
          const projectId = nodes.projectOf(nodeId);
          if (!isWebAddress(url) || data?.audio !== url) return false;
          nodes.write(nodeId, { mediaUnstored: true });
          if (projectId) unstoredMedia.note({ url, kind: 'audio', projectId, nodeId, startedAt: 0 });
          return false;
        }
        unstoredMedia.forget(url);
        const file = await copyAudioToStorageRoot(audio);
        if (nodes.read(nodeId)?.audio !== url) return false;
        nodes.write(nodeId, { audio, sourceUrl: isWebAddress(url) ? url : undefined, ...file });
        saveSoon();
        return true;
      }),
  };
}
