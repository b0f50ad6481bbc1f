/*
 * Keeps a record, per account and hash, of which files of this machine are in the cloud, and fills
 * the queue that the upload loop empties. A file is hashed through the host, or its remembered
 * hash is used, and a row in the sync database then carries it from queued to uploaded or failed.
 * The loop shares that database and the identity with the methods here. Rows are looked up under
 * the signed-in account, so what one account has uploaded says nothing about another.
 */
import { wait } from '@/common/async';
import type { HostApi } from '@/common/bridge/api';
import { codedError } from '@/common/errors';
import { createLog } from '@/common/log';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { onTokenUpdated } from '../identity';
import { PlatformUnsupportedError } from '../unsupported';
import type { DesktopCloudMedia } from './facet';
import { type CloudUploadRow, type HashRow, syncRowKey } from './syncRows';
import { createUploadLoop, isFileChanged, type UploadLoopOptions } from './uploadLoop';

const log = createLog('cloudMedia');

/**
 * These codes all become FILE_MISSING, so callers have one code to check for a file that is gone.
 */
const missingFileCodes = ['ENOENT', 'ENOTDIR', 'FILE_MISSING'];

export type CloudMediaApi = Pick<
  HostApi,
  'cloudMediaUpload' | 'cloudMediaHash' | 'cloudMediaDownload' | 'cloudMediaLocate' | 'statAssetFile'
>;

/**
 * The clock, the sleep and the token listener have defaults below; the database and the identity
 * must be given.
 */
export type CloudMediaOptions = Partial<UploadLoopOptions> &
  Pick<UploadLoopOptions, 'db' | 'identity'> & { api: CloudMediaApi };

/**
 * An extension without a known type is stored as `bin`, so that `ext` and `mime` fit together.
 */
function typeOf(extension: string): { ext: string; mime: string } {
  const mime = mimeTypeForExtension(extension);
  return mime ? { ext: extension, mime } : { ext: 'bin', mime: 'application/octet-stream' };
}

/**
 * Takes just the named fields, so a row built from an older one loses its failure, its attempts
 * and its waiting time, and is due at once.
 */
function queuedRow(owner: string, file: Omit<HashRow, 'mtimeMs'>): CloudUploadRow {
  const { hash, ext, mime, size, path } = file;
  const key = syncRowKey(owner, hash);
  return { key, owner, hash, ext, mime, size, path, state: 'queued', attempts: 0, nextAt: 0 };
}

/** The desktop edition's cloud media: files of this machine go up in the background, and others' come down. */
export function createCloudMedia(options: CloudMediaOptions): DesktopCloudMedia {
  const { api, db, identity } = options;
  // The options come last, so that a test can put its own clock in place of the real one.
  const uploads = createUploadLoop({ now: Date.now, sleep: wait, onTokenUpdated, ...options });

  function requireIdentity() {
    const caller = identity();
    if (!caller) throw codedError('NO_IDENTITY', '未登录');
    return caller;
  }

  async function ownRow(hash: string) {
    const caller = identity();
    return caller && (await db()).getUpload(caller.apiId, hash);
  }

  // Goes by the local row and asks no server. Signed out, there is no row and the answer is false.
  const isInCloud = async (hash: string) => (await ownRow(hash))?.state === 'uploaded';

  /** The hash that is remembered for a path, while the file still has the size that it had then. */
  async function rememberedHash(path: string): Promise<HashRow | null> {
    const row = await (await db()).getHashRow(path);
    return row && (await api.statAssetFile(path)).size === row.size ? row : null;
  }

  async function hashFile(path: string): Promise<HashRow> {
    const remembered = await rememberedHash(path);
    if (remembered) return remembered;
    const rows = await db();
    // The old hash goes before the file is read, so that a failed read leaves no outdated row
    // behind.
    await rows.deleteHashRow(path);
    const answer = await api.cloudMediaHash(path);
    if (!answer.success) {
      throw missingFileCodes.includes(answer.code)
        ? codedError('FILE_MISSING', `本机文件不存在：${answer.error}`)
        : codedError(answer.code || 'FILE_READ_ERROR', `本机文件读取失败：${answer.error}`);
    }
    const row = {
      path,
      mtimeMs: answer.mtimeMs,
      size: answer.size,
      hash: answer.hash,
      ...typeOf(answer.ext),
    };
    await rows.putHashRow(row);
    return row;
  }

  // For a hash that the caller supplied: the file is looked up for its size but not read.
  async function describeFile(path: string, hash: string, ext = extensionOf(path)) {
    const { success, size = 0 } = await api.statAssetFile(path);
    if (!success) throw codedError('FILE_MISSING', `本机文件不存在：${path}`);
    return { path, hash, size, ...typeOf(ext) };
  }

  async function locateInStore(hash: string) {
    const found = await api.cloudMediaLocate(hash);
    return found.success ? found.filePath : null;
  }

  // The host's own store is asked first. Otherwise the file that was queued will do, provided that
  // its upload didn't fail over a change and that its remembered hash is still the one asked for.
  // For example, /a.png was hashed as h1 at size 1 and now has size 2: nothing is remembered for
  // it any more, and the answer is null.
  async function locate(hash: string) {
    const stored = await locateInStore(hash);
    if (stored) return stored;
    const row = await ownRow(hash);
    if (!row || isFileChanged(row.failed)) return null;
    return (await rememberedHash(row.path))?.hash === hash ? row.path : null;
  }

  return {
    ...uploads,
    isInCloud,

    async ensureUploaded({ source, hash: givenHash, ext }) {
      if (source.kind !== 'localFile') throw new PlatformUnsupportedError('desktop.cloudMedia.webBlob');
      // The owner is read before the first wait, so a change of account during the hashing doesn't
      // file the row under the next one.
      const owner = requireIdentity().apiId;
      const rows = await db();
      const known = givenHash ? { hash: givenHash } : await hashFile(source.path);
      let row = await rows.getUpload(owner, known.hash);
      if (row?.failed === 'FILE_TOO_LARGE') throw codedError('FILE_TOO_LARGE', '文件超过单文件上传上限');
      // An existing row stays as it is in any state, so asking again neither resets a back-off nor
      // revives a failed upload; `requeue` does the latter.
      if (!row) {
        // A row that hashFile made has a path; a bare given hash has none and needs the
        // description.
        row = queuedRow(owner, 'path' in known ? known : await describeFile(source.path, known.hash, ext));
        await rows.putUpload(row);
      }
      return { hash: row.hash, ext: row.ext };
    },

    async inCloud(hashes) {
      const present = await Promise.all(hashes.map(isInCloud));
      return new Set(hashes.filter((_, index) => present[index]));
    },

    async download(hash) {
      // This comes before the identity, so a medium that is already here needs no login.
      if (await locateInStore(hash)) return false;
      const caller = requireIdentity();
      const answer = await api.cloudMediaDownload({ hash, identity: caller });
      if (!answer.success) throw codedError(answer.code, `云端媒体下载失败：${answer.error}`);
      const rows = await db();
      if (!(await rows.getUpload(caller.apiId, hash))) {
        const file = { hash, path: answer.filePath, size: 0, ...typeOf(extensionOf(answer.filePath)) };
        // What came from the cloud is there already, so its row begins as uploaded and is not sent
        // back. A row that exists is kept. The size is recorded as 0, since it isn't looked up
        // here.
        await rows.putUpload({ ...queuedRow(caller.apiId, file), state: 'uploaded' });
      }
      return true;
    },

    locate: hash =>
      locate(hash).catch(error => {
        log.warn('本机定位失败', hash.slice(0, 12), error);
        return null;
      }),

    // Without a time, uploads that are resting after a failure are counted, too.
    pendingCount: async (owner, dueBy = Number.POSITIVE_INFINITY) =>
      (await (await db()).dueUploads(owner, dueBy)).length,

    async hashForPath(path) {
      const caller = identity();
      return caller && (await db()).uploadedHashOfPath(caller.apiId, path);
    },

    uploadFailed: async hash => (await ownRow(hash))?.failed ?? null,

    async requeue(items) {
      const owner = identity()?.apiId;
      if (!owner) return;
      const rows = await db();
      let hasQueued = false;
      for (const { hash, path: givenPath } of items) {
        const row = await rows.getUpload(owner, hash);
        const path = givenPath || row?.path;
        // A waiting row keeps its place and its back-off. A file over the limit would be refused
        // again, and without a path there is nothing to read.
        if (!path || row?.state === 'queued' || row?.failed === 'FILE_TOO_LARGE') continue;
        // Later entries win: the stored row over the guessed size and type, the chosen path over
        // the stored one. A row with size 9 and `png` that is requeued with /b.jpg keeps 9 and
        // `png` but reads /b.jpg; without a row it would be 0 and `jpg`.
        await rows.putUpload(queuedRow(owner, { hash, size: 0, ...typeOf(extensionOf(path)), ...row, path }));
        hasQueued = true;
      }
      // Not awaited: the caller is answered once the rows are written, and an error of this round
      // is just logged.
      if (hasQueued) uploads.drainOnce().catch(error => log.warn('重排后上传轮次出错', error));
    },
  };
}
