import { toAssetUrl } from '@/common/assetUrl';
import type { BridgeParams } from '@/common/cutBridge/methods';
import { newRecordId } from '@/common/recordId';
import { platformHost } from '@/platform/platformHost';
import { packageBaseName } from '@/projects/actions/exportOpenProject';
import { mediaExtensionForType, type PersistedAsset } from '@/storage/assets/persistMedia';
import { sendInPieces } from '@/storage/media/download/pieceSink';
import { platformMedia } from '@/storage/media/platformMedia';
import { libraryManager } from '@/storage/services';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { DeliveryCollaborators } from './delivery';

/** Beyond this a file goes to the host in pieces: one message has a limit, and all of it is in memory. */
const largestMessage = 16 * 1024 ** 2;

const libraryCategory = '其他';

export const writeDeviceFile: DeliveryCollaborators['writeDeviceFile'] = ({ filePath, buffer: file }) =>
  sendInPieces(file, (buffer, piece) => platformHost.media.writeBinaryFile({ filePath, buffer, piece }));

async function storeLargeFile(file: Blob): Promise<PersistedAsset> {
  const extension = mediaExtensionForType(file.type) ?? 'mp4';
  const transferId = newRecordId();
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  const { path } = await sendInPieces(file, (buffer, piece) =>
    platformHost.media.saveAssetPiece({ buffer, transferId, extension, rootPath, piece }),
  );
  if (!path) throw new Error('成片入库失败');
  return { url: toAssetUrl(path), localPath: path };
}

export const saveCutToLibrary: DeliveryCollaborators['persistAndSave'] = async ({ file, filename, kind }) => {
  if (file.size <= largestMessage || !platformHost.capabilities.localFiles) {
    return libraryManager.saveBytesToLibrary(
      await file.arrayBuffer(),
      libraryCategory,
      kind,
      filename,
      file.type,
    );
  }
  const stored = await storeLargeFile(file);
  await libraryManager.putLibraryRecord(stored.url, libraryCategory, kind, filename);
  return stored;
};

export async function pickSavePath({ filename, extension }: BridgeParams<'export.pickSavePath'>) {
  const { selectSaveFile } = platformMedia();
  if (!platformHost.capabilities.localFiles || !selectSaveFile) throw new Error('当前环境无法选择保存位置');
  const path = await selectSaveFile({
    title: '保存成片',
    defaultPath: packageBaseName(filename),
    filters: [{ name: extension.toUpperCase(), extensions: [extension] }],
  });
  return { path };
}
