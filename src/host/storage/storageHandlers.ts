/*
 * Answers the page's questions about where works are stored and how much room the app's own data
 * takes. Choosing a root runs through a row of checks and reaches the storage service only at the
 * end, so a refusal changes nothing. Measuring and clearing work on fixed folders of the browser
 * profile and the user data, apart from the chosen root. Most of the work is wrapped by resultOf,
 * which turns a thrown error into an answer with its text.
 */
import { mkdir, mkdtemp, readdir, rm, rmdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { errorMessage } from '@/common/errors';
import { formatBytes } from '@/common/formatBytes';
import { mediaFolders } from '@/common/mediaFolders';
import type { ChannelRegistry } from '../channels';
import { pathExists } from '../pathExists';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { whenMissing } from './collection/files';
import { firstStorageFolders } from './firstStorageFolders';
import { measureFolder, measureFolders } from './folderSize';
import { permittedRoot, requireRootDisk } from './usableRoot';

/** Tries to write: permissions say nothing about a read-only disk. */
async function assertWritable(folder: string): Promise<void> {
  try {
    // mkdtemp picks a unique name, so two checks at once don't meet. A failure to remove the
    // folder counts as not writable too.
    await rmdir(await mkdtemp(join(folder, '.tavrel-')));
  } catch (cause) {
    throw new Error(`存储路径无法写入：${folder}`, { cause });
  }
}

/** The others may be in use. */
async function filesOfEarlierStarts(folder: string): Promise<string[]> {
  const names = await readdir(folder, { recursive: true }).catch(() => []);
  const paths = names.map(name => join(folder, name));
  const stats = await Promise.all(paths.map(path => stat(path).catch(() => undefined)));
  // Both times are milliseconds since 1970. A file last changed before this process began passes;
  // a newer one, a folder, or one that vanished before its stat does not.
  return paths.filter((_, at) => stats[at]?.isFile() && stats[at].mtimeMs < performance.timeOrigin);
}

/** The storage root and the folders of the page's own data. */
export function registerStorageHandlers(
  channels: ChannelRegistry,
  { paths, storage, desktop }: Pick<HostServices, 'paths' | 'storage' | 'desktop'>,
): void {
  const profile = join(paths.browserProfile, 'Default');
  const coreData = ['Local Storage', 'IndexedDB', 'Session Storage'].map(name => join(profile, name));
  // Kept apart from `temporary`, because clearCache removes these folders whole but picks single
  // files from that one.
  const browserCaches = ['Cache', 'Code Cache', 'GPUCache'].map(name => join(profile, name));
  const temporary = join(paths.userData, 'temp');
  const caches = [...browserCaches, temporary];

  channels.handle('checkDirectory', async path => {
    try {
      // First, since a silent disk answers nothing.
      await requireRootDisk(path, storage);
      // Nothing at the path is an ordinary answer with `exists: false`, without an error text.
      const stats = await stat(path).catch(whenMissing);
      const isDirectory = stats?.isDirectory() ?? false;
      return { exists: stats !== undefined, isDirectory, accessible: isDirectory };
    } catch (error) {
      return { exists: false, isDirectory: false, accessible: false, error: errorMessage(error) };
    }
  });

  channels.handle(
    'ensureStorageDirs',
    resultOf(async root => {
      const permitted = permittedRoot(root, storage);
      // Without this check the recursive mkdir below would fill the empty place of a disk that is
      // away. A permitted folder other than the current root skips it.
      if (permitted === storage.getStorageRoot()) await requireRootDisk(permitted, storage);
      for (const folder of mediaFolders) await mkdir(join(permitted, folder), { recursive: true });
    }),
  );

  channels.handle(
    'setStorageConfig',
    resultOf(
      async ({ rootPath }) => {
        if (typeof rootPath !== 'string' || !rootPath.trim()) throw new Error('存储路径不能为空');
        const stats = await stat(rootPath).catch(whenMissing);
        if (!stats) throw new Error(`存储路径不存在: ${rootPath}`);
        if (!stats.isDirectory()) throw new Error(`存储路径不是文件夹：${rootPath}`);
        // Must precede assertWritable, which would otherwise put its trial folder into the
        // installation.
        if (storage.isInsideInstallDir(rootPath)) {
          const places = `当前路径: ${rootPath}\n安装目录: ${storage.getInstallDir()}`;
          throw new Error(`不能将存储路径设置为应用安装目录！\n\n${places}`);
        }
        await assertWritable(rootPath);
        return { rootPath, hasAllProjects: await storage.setRoot(rootPath) };
      },
      { fallback: '保存存储配置失败' },
    ),
  );

  channels.handle(
    'getStorageConfig',
    resultOf(
      () => {
        // An empty root may mean that the configuration couldn't be read at the start. Reading it
        // again lets that error reach the page instead of an empty answer.
        if (!storage.getStorageRoot()) storage.readConfig();
        return {
          rootPath: storage.getStorageRoot() || undefined,
          formerRoots: storage.places().formerRoots,
        };
      },
      { fallback: '读取存储配置失败' },
    ),
  );

  channels.handle(
    'getAppInstallDir',
    resultOf(() => ({ installDir: storage.getInstallDir() })),
  );

  channels.handle(
    'getDefaultStoragePath',
    resultOf(async () => {
      const folders = await firstStorageFolders(paths);
      const fit = folders.filter(folder => !storage.isInsideInstallDir(folder));
      // Candidates are tried in order and the first writable one wins, its folder created on the
      // way. If none is, the error of the first is reported, since `??=` ignores later ones.
      let failure: unknown;
      for (const defaultPath of fit) {
        try {
          await mkdir(defaultPath, { recursive: true });
          await assertWritable(defaultPath);
          return { defaultPath };
        } catch (error) {
          failure ??= error;
        }
      }
      throw failure;
    }),
  );

  channels.handle(
    'getStorageInfo',
    resultOf(async () => {
      const core = await measureFolders(coreData);
      const cache = await measureFolders(caches);
      const totalSize = core.size + cache.size;
      return {
        path: paths.userData,
        totalSize,
        totalSizeFormatted: formatBytes(totalSize),
        coreDataSize: core.size,
        coreDataSizeFormatted: formatBytes(core.size),
        cacheSize: cache.size,
        cacheSizeFormatted: formatBytes(cache.size),
        cacheFileCount: cache.fileCount,
      };
    }),
  );

  // Opens the app's own data folder, not the root the user chose.
  channels.handle(
    'openStorageDir',
    resultOf(() => desktop.openPath(paths.userData)),
  );

  channels.handle(
    'clearCache',
    resultOf(async () => {
      // Freed space is the difference of two measurements, so files that couldn't be removed
      // aren't counted as freed.
      const before = await measureFolders(caches);
      const errors: string[] = [];
      // Windows leaves what the browser holds, which is nearly empty by then.
      await desktop.emptyBrowserCache().catch(() => {});
      // Failures are ignored here, while those in the temporary folder below are collected for the
      // answer.
      for (const folder of browserCaches) await rm(folder, { recursive: true, force: true }).catch(() => {});
      for (const path of await filesOfEarlierStarts(temporary))
        await rm(path, { force: true }).catch(error =>
          errors.push(`${basename(temporary)}: ${errorMessage(error)}`),
        );
      const after = await measureFolders(caches);
      // Caches can grow meanwhile: 1000 bytes before and 1200 after give 0, not -200.
      const freedSpace = Math.max(0, before.size - after.size);
      return {
        freedSpace,
        freedSpaceFormatted: formatBytes(freedSpace),
        deletedFiles: Math.max(0, before.fileCount - after.fileCount),
        ...(errors.length > 0 && { errors }),
      };
    }),
  );

  const sizeOf = resultOf(async (path: string) => {
    if (!(await pathExists(path))) throw new Error('Directory does not exist');
    return measureFolder(path);
  });
  // A failed answer has no sizes, so the zeros remain beside its error; a successful one
  // overwrites them.
  channels.handle('getDirectorySize', async path => ({ size: 0, fileCount: 0, ...(await sizeOf(path)) }));

  channels.handle('formatBytes', bytes => formatBytes(bytes));
}
