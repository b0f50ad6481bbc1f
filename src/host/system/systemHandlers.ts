/*
 * Registers the channels through which a page reaches the machine: system facts, links, files and
 * requests to other origins. Except for getSystemInfo, each handler goes through resultOf, so the
 * functions here return their fields on success and throw to report a failure. Checks on a path
 * come before the disk operation they guard, and helpers that return the path can be nested
 * straight into the read. The handlers keep no state between calls and work only with the desktop,
 * storage and version passed in.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile, unlink } from 'node:fs/promises';
import os from 'node:os';
import { extname, join } from 'node:path';
import { errorMessage } from '@/common/errors';
import type { ChannelRegistry } from '../channels';
import { fetchBytes } from '../http/fetchBytes';
import { pathExists } from '../pathExists';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { hashFile } from '../storage/fileHash';
import { isFile, isInsideFolder } from '../storage/paths';
import { requireReadableMedium } from '../storage/readableMedia';
import { writeTextFile } from '../storage/textFiles';
import { requireRootDisk } from '../storage/usableRoot';
import { isTranslated } from './isTranslated';
import { openOutside } from './openOutside';

/**
 * Keys are lower case and keep the dot, to match the lowercased result of extname: "Take.WAV"
 * gives ".wav" and so audio/wav. An extension without an entry is answered as audio/mpeg.
 */
const audioTypes: Record<string, string> = {
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.flac': 'audio/flac',
};

async function requireFile(path: string): Promise<string> {
  if (!(await isFile(path))) throw new Error('File does not exist');
  return path;
}

/** Serves what the browser alone doesn't offer to a page: the machine, the disk, links and requests to other origins. */
export function registerSystemHandlers(
  channels: ChannelRegistry,
  { desktop, storage, version }: Pick<HostServices, 'desktop' | 'storage' | 'version'>,
): void {
  channels.handle('getSystemInfo', async () => {
    // A browser that can't be described must not cost the page the other facts: engineVersion is
    // then empty and gpuFeatureStatus undefined.
    const browser = await desktop.describeBrowser().catch(() => undefined);
    return {
      platform: process.platform,
      arch: process.arch,
      translated: await isTranslated(),
      osRelease: os.release(),
      cpuCount: os.cpus().length,
      totalMemory: os.totalmem(),
      shellVersion: version,
      runtimeVersion: process.versions.node,
      engineVersion: browser?.version ?? '',
      gpuFeatureStatus: browser?.gpuFeatureStatus,
    };
  });

  channels.handle(
    'openExternal',
    resultOf(address => openOutside(address, { desktop, storage })),
  );

  channels.handle(
    'readFile',
    resultOf(async path => ({ data: await readFile(await requireFile(path), 'utf8') })),
  );
  channels.handle('writeFile', resultOf(writeTextFile));
  // The calls run from the inside out: the file must exist, then pass the check against the
  // storage places, and only then is it read whole into memory.
  channels.handle(
    'readBinaryFileAsBase64',
    resultOf(async path => ({
      data: await readFile(await requireReadableMedium(await requireFile(path), storage.places()), 'base64'),
      mimeType: audioTypes[extname(path).toLowerCase()] ?? 'audio/mpeg',
    })),
  );

  channels.handle(
    'deleteFile',
    resultOf(
      async path => {
        if (typeof path !== 'string' || !path) throw new Error('Invalid file path');
        // A file that is already gone counts as success with its own message, so a repeated delete
        // doesn't fail.
        if (!existsSync(path)) return { message: 'File does not exist' };
        await unlink(path);
        return { message: 'File deleted successfully' };
      },
      { fallback: 'Failed to delete file' },
    ),
  );

  channels.handle(
    'emptyDirectory',
    resultOf(
      async path => {
        if (typeof path !== 'string' || !path) throw new Error('Invalid directory path');
        if (!existsSync(path)) return { message: 'Directory does not exist' };
        let deletedCount = 0;
        const errors: string[] = [];
        // Only the top level is emptied. A subfolder stays, with its contents, and is listed among
        // the errors.
        for (const entry of await readdir(path, { withFileTypes: true })) {
          if (entry.isDirectory()) {
            errors.push(`跳过目录: ${entry.name}`);
            continue;
          }
          // Each failure is noted and the loop goes on. With three files, one of them locked, and
          // one subfolder, the answer is deletedCount 2 and two errors.
          await unlink(join(path, entry.name)).then(
            () => deletedCount++,
            error => errors.push(`${entry.name}: ${errorMessage(error)}`),
          );
        }
        // Spreading false adds nothing, so the errors field is absent when every entry was
        // deleted.
        return { deletedCount, ...(errors.length > 0 && { errors }) };
      },
      { fallback: 'Failed to empty directory' },
    ),
  );

  channels.handle('proxyFetch', resultOf(fetchBytes));

  channels.handle(
    'findFileByHash',
    resultOf(async (baseFolder, subfolder, wanted) => {
      // join resolves ".." segments, so the check below judges the folder that would really be
      // searched.
      const folder = join(baseFolder, subfolder);
      const missing = `目录不存在: ${folder}`;
      if (!isInsideFolder(baseFolder, folder)) throw new Error(missing);
      await requireRootDisk(baseFolder, storage);
      if (!(await pathExists(folder))) throw new Error(missing);
      for (const entry of await readdir(folder, { withFileTypes: true })) {
        if (entry.isDirectory()) continue;
        const path = join(folder, entry.name);
        // A file that can't be hashed counts as no match and the search continues. Files are
        // hashed one after another, and the first match ends the loop.
        const found = await hashFile(path).catch(() => undefined);
        if (found?.hash === wanted) return { path };
      }
      throw new Error('未找到匹配的文件');
    }),
  );
}
