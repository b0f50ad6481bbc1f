import { stat } from 'node:fs/promises';
import { z } from 'zod';
import type { CloudResult } from '@/common/bridge/adminApi';
import { isContentHash } from '@/common/contentHash';
import { errorMessage } from '@/common/errors';
import { extensionOf } from '@/common/mediaTypes';
import type { ChannelRegistry } from '../channels';
import type { HostServices } from '../services';
import { hashFile } from '../storage/fileHash';
import { requireReadableMedium } from '../storage/readableMedia';
import { createAccountObjects } from './accountObjects';
import { createCloudMedia } from './cloudMedia';
import { createCloudProjects } from './cloudProjects';
import { createObjectStorageOpener } from './cosStorage';
import { withInstallIdentity } from './installId';
import { cloudFailure, createStorageApi } from './storageApi';

const text = z.string().min(1);
const hash = z.string().refine(isContentHash, 'hash 须为 64 位小写 sha256');
const content = z.union([z.string(), z.instanceof<typeof Uint8Array<ArrayBufferLike>>(Uint8Array)]);
const identity = z.object({ identitySource: text, authToken: text, apiId: text });

/** Runs a handler on a request of the right shape. Every failure is an answer with a code. */
const checked =
  <Request, Payload>(shape: z.ZodType<Request>, work: (request: Request) => Promise<CloudResult<Payload>>) =>
  async (given: Request): Promise<CloudResult<Payload>> => {
    const parsed = shape.safeParse(given);
    if (!parsed.success) {
      const [issue] = parsed.error.issues;
      const place = issue?.path.join('.') || '请求';
      return cloudFailure(
        'INVALID_PARAMS',
        issue?.code === 'custom' ? issue.message : `参数不完整或格式不正确：${place}`,
      );
    }
    try {
      return await work(parsed.data);
    } catch (error) {
      const code = error instanceof Error && 'code' in error ? String(error.code) : 'FILE_READ_ERROR';
      return cloudFailure(code, errorMessage(error));
    }
  };

/** The page's calls to the admin back end, and the account's media and projects in the cloud. */
export function registerCloudStorageHandlers(channels: ChannelRegistry, services: HostServices): void {
  const { adminApi, account, version, storage, installation } = services;
  const api = createStorageApi(adminApi);
  const withObjects = createAccountObjects(api, createObjectStorageOpener({ installation, adminApi }));
  const media = createCloudMedia({ storage, callStorageApi: api.callStorageApi, withObjects });
  const projects = createCloudProjects(withObjects);

  const facts = {
    getOrCreateInstallId: adminApi.getOrCreateInstallId,
    getAccountId: account.getAccountId,
    version,
  };
  channels.handle('adminApi', async request =>
    // Without an id to tell, a report goes out as it came.
    adminApi.signedAdminApiFetch(await withInstallIdentity(request, facts).catch(() => request)),
  );

  channels.handle(
    'cloudMediaHash',
    checked(text, async given => {
      const filePath = (await storage.findLocalFile(given)) ?? given;
      const { mtimeMs } = await stat(filePath);
      await requireReadableMedium(filePath, storage.places());
      return { success: true, ...(await hashFile(filePath)), mtimeMs, ext: extensionOf(filePath) };
    }),
  );
  channels.handle(
    'cloudMediaUpload',
    checked(z.object({ filePath: text, hash, ext: text, mime: text, identity }), media.upload),
  );
  channels.handle('cloudMediaDownload', checked(z.object({ hash, identity }), media.download));
  channels.handle(
    'cloudMediaLocate',
    checked(z.string(), async wanted => {
      const filePath = (await storage.findAssetFileByHash(wanted)) ?? null;
      return { success: true, filePath, ext: filePath && extensionOf(filePath) };
    }),
  );
  channels.handle(
    'cloudProjectWrite',
    checked(z.object({ key: text, content, identity, maxBytes: z.int().positive() }), projects.write),
  );
  channels.handle('cloudProjectRead', checked(z.object({ bodyKey: text, identity }), projects.read));
}
