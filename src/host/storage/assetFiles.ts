import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { hashFile } from './fileHash';
import { isPlainFileName } from './fileNames';
import { writeFilePiece } from './filePieces';
import { writeWholeFile } from './replaceFile';
import { noRootMessage } from './usableRoot';

/** Hash and extension may come from a project that somebody else made, so the name is tested. */
function assetPath(folder: string, hash: string, extension: string): string {
  const name = `${hash}.${extension}`;
  if (!hash || !extension || !isPlainFileName(name)) throw new Error(`Invalid asset name: ${name}`);
  return join(folder, name);
}

/** Writes bytes under the name that their hash gives them. A file of the same size is taken to be the same. */
export async function writeAssetFile(
  root: string,
  bytes: Uint8Array,
  hash: string,
  extension: string,
): Promise<{ filePath: string }> {
  if (!root?.trim()) throw new Error(noRootMessage);
  return { filePath: await writeOnce(assetPath(join(root, 'assets'), hash, extension), bytes) };
}

/** For large media, which come in pieces and may be somebody else's: the name must be what their bytes say. */
export async function writeAssetPiece(
  root: string,
  bytes: Uint8Array,
  hash: string,
  extension: string,
  piece: FilePiece,
): Promise<string> {
  const path = assetPath(join(root, 'assets'), hash, extension);
  await writeFilePiece(path, bytes, piece, async gathered => {
    if ((await hashFile(gathered)).hash !== hash)
      throw new Error(`The file's bytes don't have its hash: ${hash}`);
  });
  return path;
}

export function writeCachedAsset(
  cacheDir: string,
  bytes: Uint8Array,
  hash: string,
  extension: string,
): Promise<string> {
  return writeOnce(assetPath(cacheDir, hash, extension), bytes);
}

async function writeOnce(path: string, bytes: Uint8Array): Promise<string> {
  const existing = await stat(path).catch(() => undefined);
  if (existing?.size !== bytes.length) await writeWholeFile(path, bytes);
  return path;
}
