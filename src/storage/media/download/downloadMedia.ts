import { isLocalAssetUrl, toAssetUrl } from '@/common/assetUrl';
import { createSingleFlight } from '@/common/async';
import { downloadBlob } from '@/common/downloadBlob';
import { withFileExtension } from '@/common/fileName';
import { typeOfFile } from '@/common/imageType';
import { createLog } from '@/common/log';
import { extensionForMimeType, extensionOf, mediaKindOf } from '@/common/mediaTypes';
import { isWebAddress } from '@/common/webAddress';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import type { StoredMediaKind } from '../../assets/persistMedia';
import { readAddressBlob } from '../assetBytes';
import { resolveAssetUrl, toDisplayMediaUrl } from '../displayUrl';
import { findMediaByHash } from '../findByHash';
import { platformMedia } from '../platformMedia';
import { readableFileName } from './fileNames';

const log = createLog('downloadNodeMedia');

const unknownType = 'application/octet-stream';

/** What a node knows about the file behind its medium. */
export interface NodeFileContext {
  localFilePath?: string;
  hash?: string;
  mediaKind?: StoredMediaKind;
  /** For a medium that the studio has drawn by itself: what its file is called tells the user nothing. */
  ownName?: string;
  /** The file was found again by its hash: the node should remember where. */
  onFileFound?(path: string): void;
}

/** Earlier versions put other addresses into asset URLs. */
const readBytes = async (url: string): Promise<Blob> =>
  readAddressBlob((await resolveAssetUrl(url)) ?? url, unknownType);

/** The system's own errors begin with their code, and tell that the copy failed. Any other means that there was no source. */
function describeHostFailure(error = ''): string {
  if (/^(ENOSPC|EDQUOT)\b/.test(error)) return '磁盘空间不足，请清理后重试';
  if (/^E[A-Z]+:/.test(error)) return '无法写入所选位置，请换一个文件夹';
  return '素材暂时读取不到（可能还在从另一台设备同步），请稍后再试';
}

/** False when the user has closed the dialog that asks where to. */
type Saving = Promise<boolean>;

const saving = createSingleFlight<string, boolean>();
const patienceMs = 1000;

/** In the browser edition a medium may have to come from the cloud first, and who sees nothing asks again. */
async function save(url: string, name: string): Saving {
  if (platformHost.capabilities.localFiles) return saveNow(url, name);
  return saving.run(url, async () => {
    let isSlow = false;
    const timer = setTimeout(() => {
      isSlow = true;
      // The message stands until the outcome takes its place.
      toast.info('正在下载…', Number.POSITIVE_INFINITY);
    }, patienceMs);
    const isSaved = await saveNow(url, name).finally(() => clearTimeout(timer));
    if (isSlow) toast.success('已下载');
    return isSaved;
  });
}

/** A stored file is copied by the host, which asks where to; everything else goes through the browser's download. */
async function saveNow(url: string, name: string): Saving {
  const media = platformMedia();
  const ownExtension = /^(data|blob):/.test(url) ? undefined : extensionOf(url);
  if (isLocalAssetUrl(url) && media.downloadAsset) {
    const { success, error, cancelled } = await media.downloadAsset({
      url,
      fileName: withFileExtension(name, ownExtension),
    });
    if (success) return !cancelled;
    throw new Error(describeHostFailure(error));
  }
  const blob = await readBytes(url);
  const type = await typeOfFile(blob);
  const extension = type === unknownType ? undefined : extensionForMimeType(type);
  await downloadBlob(blob, withFileExtension(name, extension ?? ownExtension));
  return true;
}

type DownloadOutcome = 'saved' | 'cancelled' | 'failed';

async function reportingFailure(download: () => Saving): Promise<DownloadOutcome> {
  try {
    return (await download()) ? 'saved' : 'cancelled';
  } catch (error) {
    log.error('Download failed:', error);
    toast.failure('下载失败', error);
    return 'failed';
  }
}

/** Saves a medium to the user's disk. Reports its own failures, and answers false then. */
export async function downloadMediaFile(
  nodeId: string,
  address: string,
  fileName?: string,
): Promise<boolean> {
  const url = toDisplayMediaUrl(address);
  const name = fileName || readableFileName(url) || `node-${nodeId}-${Date.now()}`;
  return (await reportingFailure(() => save(url, name))) !== 'failed';
}

/** Like `downloadMediaFile`; with a context it prefers the node's own file, and finds one whose web address expired. */
export function downloadNodeMedia(
  address: string,
  baseName: string,
  context: NodeFileContext = {},
): Promise<DownloadOutcome> {
  const known: NodeFileContext = platformHost.capabilities.localFiles ? context : {};
  const { localFilePath, hash, mediaKind, onFileFound } = known;
  const plainName = mediaKindOf(baseName) ? baseName.replace(/\.\w+$/, '') : baseName;
  const saveNamed = (url: string) =>
    save(url, context.ownName ?? readableFileName(url) ?? `${plainName}-${Date.now()}`);
  return reportingFailure(async () => {
    if (localFilePath && (await platformMedia().checkFileExists?.(localFilePath)))
      return saveNamed(toDisplayMediaUrl(localFilePath));
    try {
      return await saveNamed(toDisplayMediaUrl(address));
    } catch (error) {
      const path = isWebAddress(address) && hash && mediaKind && (await findMediaByHash(hash, mediaKind));
      if (!path) throw error;
      const isSaved = await saveNamed(toAssetUrl(path));
      onFileFound?.(path);
      return isSaved;
    }
  });
}
