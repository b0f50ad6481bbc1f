/*
 * Turns audio from data, blob and web addresses into a stored file and answers its asset URL, or a
 * data URL where the host has no asset cache. Both ways of saving return an asset URL unchanged,
 * and otherwise download, check, choose an extension and store. The one with metadata can also
 * have the host write a second file and adds a database row found by the hash.
 */
import { assetHashOf } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { refuseForeignDocument } from '@/common/webPage';
import { platformHost } from '@/platform/platformHost';
import type { DatabaseManager } from '../database/databaseManager';
import { readAddressBlob } from '../media/assetBytes';
import { platformMedia } from '../media/platformMedia';
import type { AssetManager } from './assetManager';
import { mediaExtensionForType, mediaExtensionOf, storeAssetBytes } from './persistMedia';

const log = createLog('storage');

export interface SavedAudio {
  assetUrl: string;
  /** The file with its metadata beside it, below the storage root. */
  filePath?: string;
  filename: string;
  metadata?: Record<string, unknown>;
}

const downloadAudioBlob = (url: string): Promise<Blob> => readAddressBlob(url, 'audio/mpeg');

async function downloadSupported(url: string): Promise<Blob> {
  // Asset URLs aren't in the list because both callers have returned them before. The message is
  // cut short, as a data URL can be very long.
  if (!/^(data:|blob:|https?:\/\/)/.test(url)) {
    throw new Error(`不支持的音频 URL 格式: ${url.slice(0, 20)}...`);
  }
  const blob = await downloadAudioBlob(url);
  // Runs before anything is stored, so a blob that is refused here leaves no file behind.
  await refuseForeignDocument(blob);
  return blob;
}

/** Asset URL of the stored bytes, or nothing where there is no store for them. */
async function storeAudio(blob: Blob, extension: string): Promise<string | undefined> {
  // Answers undefined instead of failing, which lets the callers fall back to a data URL.
  if (!platformMedia().saveAssetCache) return undefined;
  return (await storeAssetBytes(await blob.arrayBuffer(), extension)).url;
}

async function reportingFailure<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    log.error('保存音频失败:', error);
    throw failedAt('保存音频失败', error);
  }
}

type Collaborators = Pick<DatabaseManager, 'getDB'> & {
  assets: Pick<AssetManager, 'findByHash' | 'getAllAssets'>;
};

/** Keeps speech, music and sound tracks, whose addresses would expire. */
export function createAudioManager({ getDB, assets }: Collaborators) {
  async function saveAudioMetadata(hash: string, filename: string, metadata: Record<string, unknown>) {
    const now = Date.now();
    // The metadata may replace the filename, but not the id, the hash or the times that follow it.
    // Saving the same hash again overwrites the row, createdAt included.
    const row = { filename, ...metadata, id: `audio-${hash}`, hash, createdAt: now, updatedAt: now };
    await (await getDB()).put('asset_metadata', row);
  }

  return {
    downloadAudioBlob,
    saveAudioMetadata,

    /** Answers the asset URL; a data URL where the host has no asset cache. */
    saveAudioAsset: (url: string, filename?: string) =>
      reportingFailure(async () => {
        if (url.startsWith('asset://')) return url;
        const blob = await downloadSupported(url);
        // The type is only asked when no filename is given: 'voice' with audio/x-wav is stored as
        // .mp3, no name as .wav.
        const known = filename ? mediaExtensionOf(filename) : mediaExtensionForType(blob.type);
        return (await storeAudio(blob, known ?? 'mp3')) ?? blobToDataUrl(blob);
      }),

    saveAudioAssetWithMetadata: (url: string, filename: string, metadata?: Record<string, unknown>) =>
      reportingFailure(async (): Promise<SavedAudio> => {
        if (url.startsWith('asset://')) return { assetUrl: url, filename, metadata };
        const blob = await downloadSupported(url);
        // Here the type is asked whenever the name has no extension, so 'voice' with audio/x-wav
        // becomes .wav.
        const extension = mediaExtensionOf(filename) ?? mediaExtensionForType(blob.type) ?? 'mp3';
        const assetUrl = await storeAudio(blob, extension);
        if (!assetUrl) return { assetUrl: await blobToDataUrl(blob), filename, metadata };
        const hash = assetHashOf(assetUrl);
        // Without a row or a second file, the metadata just goes back to the caller.
        if (platformHost.kind === 'web' || !hash) return { assetUrl, filename, metadata };

        const buffer = await blob.arrayBuffer();
        // A host without this method, or one that answers without success, leaves filePath
        // undefined. Only a thrown error fails the save.
        const beside = await platformMedia().saveAudioWithMetadata?.({
          buffer,
          filename,
          hash,
          metadata: metadata ?? {},
        });
        // Comes after the host's call, so no row is written when that throws.
        if (metadata) await saveAudioMetadata(hash, filename, metadata);
        return { assetUrl, filePath: beside?.success ? beside.audioPath : undefined, filename, metadata };
      }),

    // Prefers the audio row and falls back to the plain file record with this hash; null when
    // there is neither.
    getAudioMetadata: async (hash: string) =>
      (await (await getDB()).get('asset_metadata', `audio-${hash}`)) ?? assets.findByHash(hash),
    getAllAudioMetadata: assets.getAllAssets,
  };
}
