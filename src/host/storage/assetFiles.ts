import { rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { noRootMessage } from '@/common/rootProblems';
import type { Caller } from '../channels';
import { hashFile } from './fileHash';
import { isPlainFileName } from './fileNames';
import { gatherPiece, writeFilePiece } from './filePieces';
import { replaceFile, writeWholeFile } from './replaceFile';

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
  caller: Caller,
  root: string,
  bytes: Uint8Array,
  hash: string,
  extension: string,
  piece: FilePiece,
): Promise<string> {
  const path = assetPath(join(root, 'assets'), hash, extension);
  await writeFilePiece(caller, path, bytes, piece, async gathered => {
    if ((await hashFile(gathered)).hash !== hash)
      throw new Error(`The file's bytes don't have its hash: ${hash}`);
  });
  return path;
}

/** For a large file whose hash the page doesn't know. It gets its name, and a path is answered, with the last piece. */
export async function writeUnhashedPiece(
  caller: Caller,
  root: string,
  bytes: Uint8Array,
  transferId: string,
  extension: string,
  piece: FilePiece,
): Promise<string | undefined> {
  const folder = join(root, 'assets');
  const gathered = assetPath(folder, `.${transferId}`, 'part');
  if (!(await gatherPiece(caller, gathered, bytes, piece))) return undefined;
  try {
    const path = assetPath(folder, (await hashFile(gathered)).hash, extension);
    await replaceFile(path, async () => {}, gathered);
    return path;
  } finally {
    await rm(gathered, { force: true });
  }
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
  // The file is about to be named, and counts as new until then.
  else await utimes(path, new Date(), new Date());
  return path;
}
