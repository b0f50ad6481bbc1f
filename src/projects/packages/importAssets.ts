import { toAssetUrl } from '@/common/assetUrl';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { isContentHash, sha256Hex } from '@/common/contentHash';
import { assetExtensions } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import type { AssetManager } from '@/storage/assets/assetManager';
import { createBlobSink, createPieceSink } from '@/storage/media/download/pieceSink';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { PackageAsset } from './records';

export interface ImportedAsset {
  filePath: string;
  assetUrl: string;
  hash: string;
  assetId: string;
}

/** By bundle URI. */
export type ImportedAssets = ReadonlyMap<string, ImportedAsset>;

export interface PackedBytes {
  asset: PackageAsset;
  /** Fails when the bytes are missing. */
  writeTo(sink: WritableStream<Uint8Array>): Promise<unknown>;
}

export type AssetStore = Pick<AssetManager, 'createOrGetAsset'>;

/**
 * Writes one medium below the storage root under its hash. What the package says of it isn't trusted: the hash names the
 * file that is written, so the bytes must have it.
 */
async function storeMedium({ asset, writeTo }: PackedBytes, rootPath: string): Promise<string> {
  const { hash, extension, archivePath } = asset;
  const { saveAssetFile } = platformMedia();
  if (!saveAssetFile) throw new Error('Project package import is not supported in the current environment');
  if (!isContentHash(hash) || !assetExtensions.includes(extension)) {
    throw new Error(`Invalid project package asset: ${archivePath}`);
  }
  let filePath = '';
  async function save(buffer: Uint8Array | ArrayBuffer, piece?: FilePiece) {
    const answer = await saveAssetFile?.({ buffer, hash, extension, rootPath, ...(piece && { piece }) });
    if (!answer?.success || !answer.path) {
      throw new Error(answer?.error || `Failed to persist imported asset: ${archivePath}`);
    }
    filePath = answer.path;
  }

  if (platformHost.capabilities.localFiles) {
    await writeTo(createPieceSink(save));
  } else {
    const sink = createBlobSink('');
    await writeTo(sink.writable);
    const bytes = await sink.blob().arrayBuffer();
    if ((await sha256Hex(bytes)) !== hash) throw new Error(`Damaged project package asset: ${archivePath}`);
    await save(bytes);
  }
  return filePath;
}

/** Makes packed media files of this device. Fails as a whole; what is written by then stays. */
export async function importPackageAssets(
  media: readonly PackedBytes[],
  { createOrGetAsset }: AssetStore,
): Promise<ImportedAssets> {
  const imported = new Map<string, ImportedAsset>();
  if (media.length === 0) return imported;
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  if (!rootPath) throw new Error('No local storage root is available for project package import');
  for (const medium of media) {
    const { bundleUri, hash, size, mimeType } = medium.asset;
    const filePath = await storeMedium(medium, rootPath);
    const { assetId } = await createOrGetAsset(filePath, hash, size, mimeType);
    imported.set(bundleUri, { filePath, assetUrl: toAssetUrl(filePath), hash, assetId });
  }
  return imported;
}
