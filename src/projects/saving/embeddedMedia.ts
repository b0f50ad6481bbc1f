/*
 * Turns the bytes of a data URL into a file under the storage root and tells how to address it.
 * Two hashes serve two lookups: that of the text finds a medium handled earlier without decoding
 * it, that of the decoded bytes finds a file the asset manager already knows. Only when both fail
 * is a file written and then recorded. What is remembered belongs to one created store, so callers
 * have to share that store to profit from it.
 */
import { toAssetUrl } from '@/common/assetUrl';
import { createSingleFlight } from '@/common/async';
import { sha256Hex, sha256OfText } from '@/common/contentHash';
import { base64DataUrlToBlob } from '@/common/localUrl';
import { createLog } from '@/common/log';
import { extensionForMimeType } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import type { AssetManager } from '@/storage/assets/assetManager';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';

const log = createLog('projectPersistence');

/** An embedded medium that has become a file. */
export interface PersistedMedia {
  assetUrl: string;
  filePath: string;
  hash: string;
  mimeType: string;
  size: number;
  /** Absent when its record could not be written. */
  assetId?: string;
}

/**
 * Stores the medium of a base64 data URL as a file. Null where there is no place for files; fails when the host refuses
 * the file.
 */
export type PersistEmbeddedMedia = (dataUrl: string) => Promise<PersistedMedia | null>;

type Assets = Pick<AssetManager, 'findByHash' | 'createOrGetAsset'>;

const rememberedLimit = 200;

async function hasFile(path: string): Promise<boolean> {
  // On the web a known path counts as present without asking the host.
  if (platformHost.kind === 'web') return true;
  return (await platformMedia().checkFileExists?.(path)) ?? false;
}

export function createEmbeddedMediaStore(assets: Assets): PersistEmbeddedMedia {
  /** By the text's own hash: the texts themselves may be whole videos. */
  const remembered = new Map<string, PersistedMedia>();
  const storing = createSingleFlight<string, PersistedMedia | null>();

  async function findStored(hash: string): Promise<Pick<PersistedMedia, 'filePath' | 'assetId'> | undefined> {
    try {
      const known = await assets.findByHash(hash);
      // A record alone is not enough: if its file has gone, the medium is written anew.
      return known?.filePath && (await hasFile(known.filePath))
        ? { filePath: known.filePath, assetId: known.id }
        : undefined;
    } catch (error) {
      // A lookup that fails counts as "not known", so it costs a further write and not the medium.
      log.warn('Failed to check existing asset:', error);
      return undefined;
    }
  }

  async function writeFile(bytes: ArrayBuffer, hash: string, mimeType: string, rootPath: string) {
    const extension = extensionForMimeType(mimeType) ?? 'bin';
    const answer = await platformMedia().saveAssetFile?.({ buffer: bytes, hash, extension, rootPath });
    if (!answer?.success || !answer.path)
      throw new Error(answer?.error || 'Failed to save embedded media asset');
    const { path: filePath } = answer;
    try {
      const { assetId } = await assets.createOrGetAsset(filePath, hash, bytes.byteLength, mimeType);
      return { filePath, assetId };
    } catch (error) {
      // The file is already on disk here, so a failed record costs only the `assetId`.
      log.warn('Failed to update asset metadata:', error);
      return { filePath };
    }
  }

  async function store(dataUrl: string): Promise<PersistedMedia | null> {
    const key = await sha256OfText(dataUrl);
    const known = remembered.get(key);
    if (known && (await hasFile(known.filePath))) return known;
    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    if (!rootPath) return null;

    const blob = base64DataUrlToBlob(dataUrl);
    const bytes = await blob.arrayBuffer();
    const hash = await sha256Hex(bytes);
    const file = (await findStored(hash)) ?? (await writeFile(bytes, hash, blob.type, rootPath));
    const media = {
      assetUrl: toAssetUrl(file.filePath),
      hash,
      mimeType: blob.type,
      size: bytes.byteLength,
      ...file,
    };
    // Setting a key that exists would leave it in its old place in the map. Deleting it first
    // moves it to the end, so the first key is the one stored longest ago, and it goes when a
    // 201st entry arrives.
    remembered.delete(key);
    remembered.set(key, media);
    const [oldest] = remembered.keys();
    if (remembered.size > rememberedLimit && oldest) remembered.delete(oldest);
    return media;
  }

  return async dataUrl => (platformMedia().saveAssetFile ? storing.run(dataUrl, () => store(dataUrl)) : null);
}
