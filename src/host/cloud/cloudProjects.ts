import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import type { CloudProjectRead, CloudProjectWrite, CloudResult } from '@/common/bridge/adminApi';
import { errorMessage } from '@/common/errors';
import type { AccountIdentity } from '@/common/results';
import { storagePrefixOf } from '@/common/storageCredential';
import type { WithAccountObjects } from './accountObjects';
import { ObjectStorageError } from './cosStorage';
import { cloudFailure } from './storageApi';

const compress = promisify(gzip);
const decompress = promisify(gunzip);

const foreignKey = cloudFailure('INVALID_PARAMS', '云端项目的位置不属于当前账号');

/** Whether a key lies below a prefix, also once dots in it are resolved. */
const isBelow = (prefix: string, key: string) =>
  key.startsWith(prefix) &&
  key.length > prefix.length &&
  !key.split('/').some(part => part === '.' || part === '..');

/** The bodies of cloud projects: gzip-compressed text in the account's area. */
export function createCloudProjects(withObjects: WithAccountObjects) {
  /** Runs the work only on a key of the account, by its id and by what its credential opens. */
  const atKey: <Payload>(
    key: string,
    identity: AccountIdentity,
    work: Parameters<typeof withObjects<Payload>>[1],
  ) => Promise<CloudResult<Payload>> = async (key, identity, work) => {
    if (!isBelow(storagePrefixOf(identity.apiId), key)) return foreignKey;
    return withObjects(identity, async (objects, credential) =>
      isBelow(credential.prefix, key) ? work(objects, credential) : foreignKey,
    );
  };

  return {
    write: ({ key, content, identity, maxBytes }: CloudProjectWrite) =>
      atKey(key, identity, async objects => {
        let body: Buffer;
        try {
          body = await compress(content);
        } catch (error) {
          return cloudFailure('GZIP_FAILED', errorMessage(error));
        }
        const size = body.length;
        if (size > maxBytes) {
          return cloudFailure(
            'PROJECT_BODY_TOO_LARGE',
            `项目本体压缩后 ${size} 字节，超过上限 ${maxBytes} 字节`,
          );
        }
        await objects.put(key, { body, size, type: 'application/gzip' });
        return { success: true, size };
      }),

    read: ({ bodyKey, identity }: CloudProjectRead) =>
      atKey(bodyKey, identity, async objects => {
        const chunks: Buffer[] = [];
        for await (const chunk of objects.get(bodyKey)) chunks.push(chunk);
        const body = Buffer.concat(chunks);
        if (body.length === 0) throw new ObjectStorageError('空响应');
        try {
          return { success: true, data: (await decompress(body)).toString('utf8') };
        } catch (error) {
          return cloudFailure('BODY_CORRUPT', `云端项目本体解压失败：${errorMessage(error)}`);
        }
      }),
  };
}
