import { existsSync, readFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isContentHash } from '@/common/contentHash';
import { createLog } from '@/common/log';
import { assetExtensions, mediaKindOf } from '@/common/mediaTypes';
import type { HostPaths } from '../services';
import { copyProjects } from './copyProjects';
import { isPlainFileName } from './fileNames';
import {
  assetFolders,
  hashOfAddress,
  type MediaPlaces,
  mapMediaReferenceToPath,
  rebaseOntoStorageRoot,
} from './mediaReferences';
import { isFile, isInsideFolder } from './paths';
import { isReadableMedium } from './readableMedia';
import { createRootWatch, markRoot, type RootPresence } from './rootPresence';
import { writeTextFile } from './textFiles';
import { createVectorPictures, type VectorPictures } from './vectorPictures';

/** The user's choice of storage root, as its file holds it. */
interface StorageConfig {
  rootPath?: string;
  /** The latest first. */
  formerRoots?: string[];
  /** The root in which a marker was left; none for those of earlier versions. */
  markedRoot?: string;
  /** The former roots whose projects weren't copied to the next one. Earlier versions copied none. */
  uncopiedRoots?: string[];
  /** Milliseconds since the epoch. */
  lastUpdated?: number;
  [other: string]: unknown;
}

/** The collection of unused media, as the rest of the storage knows it. */
export interface MediaCollection {
  /** Brings a file of the storage root or the asset cache back from the trash. Answers where it lies now. */
  recallFile(path: string, rootPath: string, cacheDir: string): Promise<string | undefined>;
  /** Leaves this installation's record in the storage root, so that others don't collect its media. */
  touchInstallRecord(): void;
}

/**
 * Where media lies on this machine. Ask at call time: the root changes while the host runs. Looking for a file may take
 * seconds, on a network drive or a disk that has to wake up first; the host goes on meanwhile.
 */
export interface HostStorage {
  /** Reads the configuration file at start-up. When it can't be read the root stays unset. */
  load(): void;
  /** Reads the configuration file if there is one. Fails when it can't be read. */
  readConfig(): void;
  /**
   * The caller has tested the path. The projects of the last root come along; false when some couldn't be copied.
   */
  setRoot(rootPath: string): Promise<boolean>;
  /** The current root, or an empty text. */
  getStorageRoot(): string;
  getInstallDir(): string;
  isInsideInstallDir(path: string): boolean;
  /** Whether a storage root's disk is there. Ask before anything is written below it. */
  presenceOf(root: string): Promise<RootPresence>;
  /** Holds content-addressed files that belong to no storage root. */
  readonly assetCacheDir: string;
  /** Where `mapMediaReferenceToPath` finds things now. */
  places(): MediaPlaces;
  /** False too while the disk of the storage root that holds the path is silent. */
  hasFile(path: string): Promise<boolean>;
  /** The file of a content hash, in the storage root, the cache, a former root or the trash. */
  findAssetFileByHash(hash: string): Promise<string | undefined>;
  /**
   * The file behind an `asset:` or `file:` address or a path, also when it has moved with its storage root or lies in
   * the trash; nothing when it isn't on this machine.
   */
  findLocalFile(address: unknown): Promise<string | undefined>;
  /** As `findLocalFile`, for reading: answers nothing too when a document has no business naming the file. */
  resolveLocalMediaPath(address: unknown): Promise<string | undefined>;
  /** Bitmaps that pages get in place of vector pictures. */
  readonly vectorPictures: VectorPictures;
  readonly collection?: MediaCollection;
}

const log = createLog('storage');
/** Each is searched for every file that is missing. */
const mostFormerRoots = 8;

export function createHostStorage(
  { userData, install }: Pick<HostPaths, 'userData' | 'install'>,
  collection?: MediaCollection,
): HostStorage {
  const configFile = join(userData, 'storage-config.json');
  const assetCacheDir = join(userData, 'assets', 'cache');
  let config: StorageConfig = {};

  function readConfig() {
    if (existsSync(configFile)) config = { ...config, ...JSON.parse(readFileSync(configFile, 'utf8')) };
  }

  async function store(changes: StorageConfig) {
    const next = { ...config, ...changes };
    await writeTextFile(configFile, JSON.stringify(next, null, 2));
    config = next;
  }

  const getStorageRoot = () => (typeof config.rootPath === 'string' ? config.rootPath : '');

  const pathsIn = (list: unknown) =>
    Array.isArray(list) ? list.filter((root): root is string => typeof root === 'string') : [];
  const getFormerRoots = () => pathsIn(config.formerRoots);
  const getUncopiedRoots = () => pathsIn(config.uncopiedRoots ?? config.formerRoots);

  const allRoots = () => [getStorageRoot(), ...getFormerRoots()].filter(Boolean);

  const places = () => ({
    platform: process.platform,
    rootPath: getStorageRoot(),
    cacheDir: assetCacheDir,
    formerRoots: getFormerRoots(),
    uncopiedRoots: getUncopiedRoots(),
  });

  const presenceOf = createRootWatch({
    isMarked: root => root === config.markedRoot,
    onMarked: async root => {
      if (root === getStorageRoot()) await store({ markedRoot: root });
    },
  });

  /** Asked before each look below a root: its disk may not answer. */
  async function mayLookIn(path: string): Promise<boolean> {
    const root = allRoots().find(root => isInsideFolder(root, path));
    return !root || (await presenceOf(root)) !== 'silent';
  }

  const hasFile = async (path: string) => (await mayLookIn(path)) && isFile(path);

  async function findAssetFileByHash(hash: string) {
    if (!isPlainFileName(hash)) return undefined;
    for (const folder of assetFolders(places())) {
      if (!(await mayLookIn(folder))) continue;
      for (const extension of assetExtensions) {
        const path = join(folder, `${hash}.${extension}`);
        if (await isFile(path)) return path;
      }
    }
    return recall(assetFolders(places()).map(folder => join(folder, hash)));
  }

  async function recall(homes: readonly string[]) {
    for (const home of homes) {
      for (const root of allRoots()) {
        if (!(await mayLookIn(root))) continue;
        const found = await collection?.recallFile(home, root, assetCacheDir);
        if (found) return found;
      }
    }
    return undefined;
  }

  /** Cached sounds have a copy below the storage root, whose name ends with the end of their hash. */
  async function findSoundCopy(hash: string) {
    for (const folder of allRoots().map(root => join(root, 'audio'))) {
      const names = (await mayLookIn(folder)) ? await readdir(folder).catch(() => []) : [];
      const name = names.find(name => name.replace(/\.\w+$/, '').endsWith(`_${hash.slice(-24)}`));
      if (name) return join(folder, name);
    }
    return undefined;
  }

  async function findLocalFile(address: unknown) {
    const hash = hashOfAddress(address);
    if (hash) return findAssetFileByHash(hash);
    const path = mapMediaReferenceToPath(address, places());
    if (!path) return undefined;
    const homes = [path, ...allRoots().flatMap(root => rebaseOntoStorageRoot(path, root) ?? [])];
    for (const home of homes) if (await hasFile(home)) return home;
    const [name = ''] = basename(path).split('.');
    if (dirname(path) !== assetCacheDir || !isContentHash(name)) return recall(homes);
    return (
      (await findAssetFileByHash(name)) ??
      (mediaKindOf(path) === 'audio' ? await findSoundCopy(name) : undefined)
    );
  }

  return {
    load() {
      try {
        readConfig();
      } catch (error) {
        log.error('加载存储配置失败:', error);
      }
    },
    readConfig,
    async setRoot(rootPath) {
      const last = getStorageRoot();
      const isCopied =
        !last ||
        last === rootPath ||
        ((await presenceOf(last)) === 'there' && (await copyProjects(last, rootPath)));
      const known = new Set([last, ...getFormerRoots()]);
      const formerRoots = [...known].filter(root => root && root !== rootPath).slice(0, mostFormerRoots);
      const uncopied = new Set([...getUncopiedRoots(), ...(isCopied ? [] : [last])]);
      const uncopiedRoots = [...uncopied].filter(root => root !== rootPath);
      await markRoot(rootPath);
      await store({ rootPath, formerRoots, uncopiedRoots, markedRoot: rootPath, lastUpdated: Date.now() });
      log.info('✅ 存储配置已保存:', rootPath);
      collection?.touchInstallRecord();
      return isCopied;
    },
    getStorageRoot,
    getInstallDir: () => install,
    // An update removes the release before the last, with all that lies in it.
    isInsideInstallDir: path =>
      [install, join(userData, 'releases')].some(folder => isInsideFolder(folder, path)),
    presenceOf,
    assetCacheDir,
    places,
    hasFile,
    findAssetFileByHash,
    findLocalFile,
    async resolveLocalMediaPath(address) {
      const path = await findLocalFile(address);
      return path && (await isReadableMedium(path, places())) ? path : undefined;
    },
    vectorPictures: createVectorPictures(join(userData, 'temp', 'vectors')),
    collection,
  };
}
