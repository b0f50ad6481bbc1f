import type { TosConfig, TosUpload } from '@/common/bridge/objectStorageApi';
import { createLog } from '@/common/log';
import { newObjectKey } from '@/common/objectKey';
import { bytesFromPayload } from '../bytesFromPayload';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { normalizeTosConfig, readTosEnvConfig } from './tosConfig';
import { formatTosError } from './tosError';

const log = createLog('TOS');

interface TosObject {
  url: string;
  objectKey: string;
  bucket: string;
}

/** Puts bytes where anybody can read them. */
async function putTosObject(
  body: Buffer,
  { filename, mimeType, config }: { filename: string; mimeType: string; config: TosConfig },
): Promise<TosObject> {
  // Loaded with the first upload: few users have a bucket of their own.
  const { ACLType, TosClient } = await import('@volcengine/tos-sdk');
  const { bucket, prefix } = config;
  const [, scheme, given] = /^(?:(https?):\/\/)?(.*?)\/*$/.exec(config.endpoint ?? '') ?? [];
  const client = new TosClient({ ...config, endpoint: given, secure: scheme !== 'http' });
  const objectKey = newObjectKey(prefix, filename, mimeType);
  await client.putObject({ key: objectKey, body, contentType: mimeType, acl: ACLType.ACLPublicRead });

  const { endpoint, secure } = client.opts;
  // A bucket can't be a part of an IP address.
  const host = /^[\d[]/.test(endpoint) ? `${endpoint}/${bucket}` : `${bucket}.${endpoint}`;
  const path = objectKey.split('/').map(encodeURIComponent).join('/');
  return { url: `${secure ? 'https' : 'http'}://${host}/${path}`, objectKey, bucket };
}

export function registerTosUploadHandler(
  channels: ChannelRegistry,
  { installation }: Pick<HostServices, 'installation'>,
): void {
  async function upload(request: TosUpload): Promise<TosObject> {
    const { filename, data, mimeType = 'application/octet-stream' } = request;
    const bytes = typeof filename === 'string' ? bytesFromPayload(data) : undefined;
    if (!bytes) throw new Error('Invalid upload payload');
    if (bytes.length === 0) throw new Error('Upload payload is empty');
    const config = normalizeTosConfig(request.config) ?? readTosEnvConfig();
    if (!config) throw new Error('TOS config is missing');
    try {
      return await putTosObject(bytes, { filename, mimeType, config });
    } catch (error) {
      log.error('putObject failed:', error);
      throw new Error(formatTosError(error, config, installation.overseasTosDomain), { cause: error });
    }
  }

  channels.handle('uploadToTos', resultOf(upload, { fallback: 'Upload failed' }));
}
