import { toAssetUrl } from '@/common/assetUrl';
import { sha256Hex } from '@/common/contentHash';
import { newRecordId } from '@/common/recordId';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { createPieceSink } from './pieceSink';

/** Stores a file of any size under its hash, below the storage root, and answers its address. */
export async function storeFile(file: Blob, extension: string): Promise<string> {
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  const { saveAssetPiece, saveAssetFile } = platformMedia();
  if (!rootPath || !saveAssetFile) throw new Error('没有可用的存储目录');
  let path: string | undefined;
  if (platformHost.capabilities.localFiles && saveAssetPiece) {
    const transferId = newRecordId();
    const sink = createPieceSink(async (buffer, piece) => {
      const answer = await saveAssetPiece({ buffer, transferId, extension, rootPath, piece });
      if (!answer.success) throw new Error(answer.error);
      path = answer.path;
    });
    await file.stream().pipeTo(sink);
  } else {
    const buffer = await file.arrayBuffer();
    const answer = await saveAssetFile({ buffer, hash: await sha256Hex(buffer), extension, rootPath });
    if (!answer.success) throw new Error(answer.error);
    path = answer.path;
  }
  if (!path) throw new Error('文件没有保存');
  return toAssetUrl(path);
}
