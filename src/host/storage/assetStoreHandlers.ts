/*
 * Registers the channels through which a page writes, reads, checks and deletes media files. The
 * handlers turn a payload into bytes or an address into a path, with the storage service's help,
 * and leave naming and writing to the asset writers. Addresses come in two kinds: those that carry
 * a hash, and those that map to a path. The bulk check treats them differently, as it answers
 * hashes from one listing of the folders and looks up the others one by one.
 */
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { mapWithLimit } from '@/common/async';
import type { HashedBytes } from '@/common/bridge/assetStoreApi';
import { mimeTypeForPath } from '@/common/mediaFolders';
import { extensionOf } from '@/common/mediaTypes';
import { bytesFromPayload, requireBytes } from '../bytesFromPayload';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { writeAssetFile, writeAssetPiece, writeCachedAsset, writeUnhashedPiece } from './assetFiles';
import { assetFolders, hashOfAddress, type MediaPlaces, mapMediaReferenceToPath } from './mediaReferences';
import { makeThumbnail } from './thumbnail';
import { usableRoot } from './usableRoot';

/** The hashes that have a file here: one look into their folders, not one for each hash and possible extension. */
async function storedHashes(places: MediaPlaces): Promise<Set<string>> {
  // A folder that can't be listed counts as empty, so one missing folder doesn't fail the check of
  // all the others.
  const names = await Promise.all(assetFolders(places).map(folder => readdir(folder).catch(() => [])));
  // Only the last extension is cut: `abc.png` gives `abc`, while `abc.mp3.json` gives `abc.mp3`,
  // so a sidecar alone doesn't make its medium count as stored.
  return new Set(names.flat().map(name => name.replace(/\.\w+$/, '')));
}

/** Reading and writing the files that the page knows by their hash. */
export function registerAssetStoreHandlers(
  channels: ChannelRegistry,
  { paths, storage }: Pick<HostServices, 'paths' | 'storage'>,
): void {
  const { assetCacheDir: cacheDir } = storage;

  channels.handle(
    'generateThumbnail',
    resultOf(async ({ buffer, maxSize, mime }) => ({
      dataUrl: await makeThumbnail(requireBytes(buffer), maxSize, mime),
    })),
  );
  channels.handle(
    'saveAssetCache',
    resultOf(async ({ buffer, hash, extension }: HashedBytes) => ({
      path: await writeCachedAsset(cacheDir, requireBytes(buffer), hash, extension),
    })),
  );
  channels.handleFrom(
    'saveAssetFile',
    resultOf(async (caller, { buffer, hash, extension, rootPath, piece }) => {
      const root = await usableRoot(rootPath, storage);
      // A piece may come without bytes, and then an empty array goes to the writer. A whole file
      // has to pass `requireBytes` below.
      if (piece) {
        const bytes = bytesFromPayload(buffer) ?? new Uint8Array();
        return { path: await writeAssetPiece(caller, root, bytes, hash, extension, piece) };
      }
      const { filePath } = await writeAssetFile(root, requireBytes(buffer), hash, extension);
      return { path: filePath };
    }),
  );
  channels.handleFrom(
    'saveAssetPiece',
    resultOf(async (caller, { buffer, transferId, extension, rootPath, piece }) => {
      const bytes = bytesFromPayload(buffer) ?? new Uint8Array();
      const root = await usableRoot(rootPath, storage);
      return { path: await writeUnhashedPiece(caller, root, bytes, transferId, extension, piece) };
    }),
  );

  channels.handle(
    'readAssetFile',
    resultOf(async address => {
      const found = await storage.resolveLocalMediaPath(address);
      if (found) {
        // For an SVG, the file that `vectorPictures` finds is read in its place. The MIME type is
        // taken from the path that is really read, so it fits the bytes sent.
        const path = extensionOf(found) === 'svg' ? await storage.vectorPictures.find(found) : found;
        if (!path) throw new Error('矢量图无法绘制');
        const buffer = await readFile(path);
        return { buffer, mimeType: mimeTypeForPath(path) ?? 'application/octet-stream' };
      }
      // A hash gets a message of its own, since its file may just not be downloaded yet. Otherwise
      // the message shows the path that the address maps to, or the address itself when it maps to
      // none.
      const hash = hashOfAddress(address);
      if (hash) throw new Error(`Asset not found for hash: ${hash.slice(0, 12)}…（尚未从云端下载）`);
      const missing = mapMediaReferenceToPath(address, storage.places()) ?? address;
      throw new Error(`Asset file does not exist: ${missing}`);
    }),
  );
  channels.handle(
    'statAssetFile',
    resultOf(async address => {
      const path = await storage.resolveLocalMediaPath(address);
      if (!path) throw new Error(`Asset file not found: ${address}`);
      return { size: (await stat(path)).size };
    }),
  );
  channels.handle(
    'deleteAssetFile',
    resultOf(path => rm(path, { force: true })),
  );

  const examine = resultOf(async (path: string) => {
    const exists = await storage.hasFile(path);
    return { exists, size: exists ? (await stat(path)).size : 0 };
  });
  // `exists: false` comes first so that a result of `examine` replaces it. It stands only when
  // that result has no `exists` of its own.
  channels.handle('checkAssetFile', async path => ({ exists: false, ...(await examine(path)) }));
  channels.handle('checkFileExists', async path => (await storage.findLocalFile(path)) !== undefined);
  // Answers in the order of the addresses: true for a file that is here, false for one that is
  // missing, and null where absence here proves nothing. No more than 16 addresses are examined at
  // a time.
  channels.handle('checkAssetFiles', async addresses => {
    if (!Array.isArray(addresses)) return [];
    const places = storage.places();
    const hashes = await storedHashes(places);
    return mapWithLimit(addresses, 16, async address => {
      const hash = hashOfAddress(address);
      // A hash without a file here may still be in the cloud: that isn't missing.
      if (hash) return hashes.has(hash) || null;
      if (!mapMediaReferenceToPath(address, places)) return null;
      return (await storage.resolveLocalMediaPath(address)) !== undefined;
    });
  });

  channels.handle(
    'getAssetCacheDir',
    resultOf(() => ({ cacheDir })),
  );
  channels.handle('resolveAssetPath', path => (typeof path === 'string' ? join(paths.pages, path) : path));
}
