import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { createSingleFlight } from '@/common/async';
import type { CloudMediaRequest, CloudMediaUpload, CloudResult } from '@/common/bridge/adminApi';
import { assetExtensions } from '@/common/mediaTypes';
import type { AccountIdentity } from '@/common/results';
import { hashFile } from '../storage/fileHash';
import type { HostStorage } from '../storage/hostStorage';
import { requireReadableMedium } from '../storage/readableMedia';
import { replaceFile } from '../storage/replaceFile';
import type { WithAccountObjects } from './accountObjects';
import { cloudFailure, type StorageApi } from './storageApi';

export interface CloudMediaOptions {
  storage: Pick<HostStorage, 'getStorageRoot' | 'places' | 'findLocalFile'>;
  callStorageApi: StorageApi['callStorageApi'];
  withObjects: WithAccountObjects;
}

/** An account's media in the cloud, each known by the hash of its bytes. File errors are the caller's to answer. */
export function createCloudMedia({ storage, callStorageApi, withObjects }: CloudMediaOptions) {
  const downloads = createSingleFlight<string, CloudResult<{ filePath: string }>>();

  async function upload(request: CloudMediaUpload): Promise<CloudResult<{ registered: boolean }>> {
    const { hash, ext, mime, identity } = request;
    const filePath = (await storage.findLocalFile(request.filePath)) ?? request.filePath;
    let { size } = await stat(filePath);
    await requireReadableMedium(filePath, storage.places());
    const prepared = await callStorageApi<{ registered: boolean; key: string; ext: string }>(identity, {
      method: 'POST',
      path: '/api/storage/media/prepare',
      body: { hash, ext, mime, size },
    });
    if (!prepared.success) return prepared;
    const { registered, key, ext: recordedExt } = prepared.data;

    if (!registered) {
      const content = await hashFile(filePath);
      if (content.hash !== hash) return cloudFailure('HASH_MISMATCH', '本机文件内容与 hash 不符');
      size = content.size;
      const sent = await withObjects(identity, async objects => {
        await objects.put(key, { body: createReadStream(filePath), size, type: mime });
        return { success: true };
      });
      if (!sent.success) return sent;
    }

    const reported = await callStorageApi(identity, {
      method: 'POST',
      path: '/api/storage/media/report',
      body: { hash, ext: recordedExt, mime, size },
    });
    return reported.success ? { success: true, registered } : reported;
  }

  async function fetchIntoStore(
    hash: string,
    identity: AccountIdentity,
  ): Promise<CloudResult<{ filePath: string }>> {
    const root = storage.getStorageRoot();
    if (!root) return cloudFailure('STORAGE_ROOT_UNSET', '存储根目录未设置');
    const found = await callStorageApi<{ items?: Record<string, { key: string; ext: string }> }>(identity, {
      method: 'GET',
      path: `/api/storage/media/keys?hashes=${hash}`,
    });
    if (!found.success) return found;
    const medium = found.data.items?.[hash];
    if (!medium) return cloudFailure('MEDIA_NOT_IN_CLOUD', '云端没有这份媒体');
    const { key, ext } = medium;
    if (!assetExtensions.includes(ext)) return cloudFailure('BAD_RESPONSE', `云端媒体扩展名异常：${ext}`);

    return withObjects(identity, async objects => {
      const folder = join(root, 'assets');
      await mkdir(folder, { recursive: true });
      const filePath = join(folder, `${hash}.${ext}`);
      const partPath = join(folder, `.${hash}.${ext}.part`);
      const receive = async (part: string) => {
        await pipeline(objects.get(key), createWriteStream(part));
        const isWhole = (await hashFile(part)).hash === hash;
        if (!isWhole) throw Object.assign(new Error('下载内容与 hash 不符'), { code: 'HASH_MISMATCH' });
      };
      await replaceFile(filePath, receive, partPath);
      return { success: true, filePath };
    });
  }

  return {
    upload,
    /** Requests for the same medium share one transfer. */
    download: ({ hash, identity }: CloudMediaRequest) =>
      downloads.run(hash, () => fetchIntoStore(hash, identity)),
  };
}
