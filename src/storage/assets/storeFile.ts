import { toAssetUrl } from '@/common/assetUrl';
import { sha256Hex } from '@/common/contentHash';
import { newRecordId } from '@/common/recordId';
import { platformHost } from '@/platform/platformHost';
import { sendInPieces } from '../media/download/pieceSink';
import { platformMedia } from '../media/platformMedia';
import { resolveStorageRoot } from '../storageRoot';
import type { PersistedAsset } from './persistMedia';

/** Beyond this a file goes to the host in pieces: a message has a limit, and all of it is in memory. */
export const largestWhole = 16 * 1024 ** 2;

/**
 * Stores a file of any size under its hash: below the storage root, or in the browser edition's media store. `onProgress`
 * hears how many bytes the host has.
 */
export async function storeFile(
  file: Blob,
  extension: string,
  onProgress?: (bytes: number) => void,
): Promise<PersistedAsset> {
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  const { saveAssetPiece, saveAssetFile } = platformMedia();
  if (!rootPath || !saveAssetFile) throw new Error('没有可用的存储路径');
  async function store() {
    if (platformHost.capabilities.localFiles && saveAssetPiece) {
      const transferId = newRecordId();
      return sendInPieces(file, (buffer, piece) => {
        onProgress?.(piece.offset);
        return saveAssetPiece({ buffer, transferId, extension, rootPath, piece });
      });
    }
    const buffer = await file.arrayBuffer();
    return saveAssetFile?.({ buffer, hash: await sha256Hex(buffer), extension, rootPath });
  }
  const answer = await store();
  if (!answer?.success || !answer.path) throw new Error(answer?.error || '文件没有保存');
  return { url: toAssetUrl(answer.path), localPath: answer.path };
}
