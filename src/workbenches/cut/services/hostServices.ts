/*
 * Gathers the studio's parts into the services that the bridge offers the editor's page. Short
 * ones are written out here and mostly translate parameters; longer ones go to the neighbouring
 * modules, together with the readers, thumbnails and platform access they ask for. Canvas requests
 * read openDocument.nodes when they are made, so they work on the nodes of that moment. The
 * project's id is needed for placing a finished cut.
 */
import { openDocument } from '@/canvas/model/openDocument';
import { isAssetReference } from '@/common/assetUrl';
import { mapWithLimit } from '@/common/async';
import type { HostMediaKind } from '@/common/cutBridge/methods';
import { createLog } from '@/common/log';
import { readSetting, writeSetting } from '@/common/settings';
import { neighbours } from '@/generation/neighbours';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { measureMediaDuration } from '@/models/media/probes';
import { platformHost } from '@/platform/platformHost';
import { recordOpSettle } from '@/platform/telemetry/taskTelemetry';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { platformMedia } from '@/storage/media/platformMedia';
import { smallPictures } from '@/storage/media/smallPictures';
import { extractFrameFromVideo } from '@/storage/media/videoFrame';
import { libraryManager } from '@/storage/services';
import type { CutHostServices } from '../bridge/bridgeHost';
import { type CanvasMediaItem, fetchCanvasMedia, listCanvasMediaItems, toHostItem } from './canvasMedia';
import { pickSavePath, saveCutToLibrary, writeDeviceFile } from './cutFiles';
import { deliverCutExport } from './delivery';
import { createJianyingDraftAdapter } from './jianyingDrafts';
import { listLibraryAssets, readLibraryAsset } from './libraryAssets';
import {
  extractVideoThumbnail,
  type MediaReaders,
  makeCanvasThumbnail,
  thumbnailEdge,
  thumbnailsAtOnce,
} from './media';
import { placeCutNode } from './placeCutNode';
import { searchSounds } from './soundLibrary';
import { transcribeTimelineAudio } from './transcribe';

const log = createLog('lumaro');

/**
 * A function and not a list, so each request asks the library anew.
 */
const getAssets = () => libraryManager.getAssets();

/**
 * Both readers use undefined for what they can't tell. A size is known just for asset references,
 * and where the platform offers statAssetFile; a failed read is logged and gives no blob.
 */
const readers: MediaReaders = {
  statSize: async url =>
    isAssetReference(url) ? (await platformMedia().statAssetFile?.(url))?.size : undefined,
  readBytes: url => readAddressBlob(url, '').catch(error => void log.warn('素材读取失败', error)),
};

async function thumbnailOf(kind: HostMediaKind, url: string, picture?: string): Promise<string | undefined> {
  // A ready picture is preferred for each kind, as it spares opening the medium. Without one, an
  // image is its own picture, audio has none and a video gives one of its frames.
  if (picture || kind === 'image') return makeCanvasThumbnail(await smallPictures.find(picture ?? url));
  if (kind === 'audio') return undefined;
  // An address that can't be resolved is tried as it stands.
  return extractFrameFromVideo((await resolveAssetUrl(url)) ?? url, 0.1, 8000, thumbnailEdge);
}

/** Few nodes know how long their medium is. */
async function lengthOf({ kind, url, durationMs }: CanvasMediaItem): Promise<number | undefined> {
  // A length of zero counts as unknown and is measured. An image is never measured.
  if (durationMs || kind === 'image') return durationMs;
  // A failed measurement leaves the length unknown instead of failing the list.
  const seconds = await measureMediaDuration(url, kind, { timeoutMs: 8000 }).catch(() => undefined);
  return seconds && Math.round(seconds * 1000);
}

async function listCanvasMedia() {
  const items = await mapWithLimit(listCanvasMediaItems(openDocument.nodes), thumbnailsAtOnce, async item => {
    // Neither needs the other, so they run side by side. Each turns its failure into undefined;
    // otherwise one unreadable medium would reject Promise.all and cost the page the whole list.
    const [thumbnail, durationMs] = await Promise.all([
      thumbnailOf(item.kind, item.url, item.thumbnailSource).catch(() => undefined),
      lengthOf(item),
    ]);
    // The durationMs after the spread replaces the node's own, so a measured length reaches the
    // page.
    return { ...toHostItem(item), thumbnail, durationMs };
  });
  return { items };
}

/** The running studio's services for the editor of this project. */
export const cutEditorHostServices = (projectId: string): CutHostServices => ({
  // The type is also the name of the toast function to call.
  toast: (type, message) => toast[type](message, { position: 'center' }),
  confirm: ({ title, message, confirmText, cancelText, danger = false }) =>
    confirmDialog({ title, message, confirmLabel: confirmText, cancelLabel: cancelText, danger }),
  // The action and its outcome are all that is taken from the page, so the time of the report
  // stands in for the start.
  telemetry: ({ action, ok }) =>
    recordOpSettle({
      featureKey: 'tool.cut',
      op: action,
      status: ok ? 'success' : 'failed',
      startedAt: Date.now(),
    }),
  reportError: ({ source, message, stack = '' }) => log.error(source, message, stack),

  // No ready picture is passed here, so an image is made small from its own address and a video
  // gives a frame.
  listAssets: params =>
    listLibraryAssets(params, { getAssets, makeThumbnail: ({ type, url }) => thumbnailOf(type, url) }),
  fetchAssetBytes: params => readLibraryAsset(params, { getAssets, ...readers }),
  listCanvasMedia,
  async fetchCanvasMedia({ nodeId }) {
    // A layers node draws its picture only when the work on the layers rests.
    if (!(await neighbours.drawPictures([nodeId]))) throw new Error('图层无法合成图片');
    // The nodes are read after the wait for the drawing, not before, so that the item is looked up
    // among the present ones.
    return fetchCanvasMedia(nodeId, openDocument.nodes, readers);
  },

  searchSounds,
  transcribe: params => transcribeTimelineAudio(params),

  pickSavePath,
  deliverExport: request =>
    deliverCutExport(request, {
      persistAndSave: saveCutToLibrary,
      // The project is fixed when the services are made, so a long export is still placed under
      // the id it began with.
      placeVideoNode: placement => placeCutNode(projectId, placement),
      extractVideoThumbnail,
      writeDeviceFile,
    }),
  jianying: createJianyingDraftAdapter({
    // Looked up at each use. Undefined makes getRoot answer that drafts are not supported, and the
    // other calls fail with a reason.
    api: () => (platformHost.capabilities.localFiles ? platformHost.media : undefined),
    storage: () => ({ read: readSetting, write: writeSetting }),
  }),
});
