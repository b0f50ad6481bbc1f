import type { Readable } from 'node:stream';
import { type Dispatcher, request } from 'undici';
import type { StorageCredential } from '@/common/storageCredential';
import { connections, networkFailureText } from '../gateway/exchange';

/** A failure of the object storage; `status` when it answered. */
export class ObjectStorageError extends Error {
  override name = 'ObjectStorageError';

  constructor(
    message: string,
    readonly status?: number,
  ) {
    super(message);
  }
}

export interface ObjectContent {
  body: Readable | Buffer;
  size: number;
  type: string;
}

export interface ObjectStorage {
  put(key: string, content: ObjectContent): Promise<void>;
  get(key: string): Promise<Readable>;
}

/** How long a transfer may stand still. It may take as long as it needs while bytes keep moving. */
const idleMs = 60_000;

/** The account's objects, reached at addresses that the storage's own client signs. */
export async function openObjectStorage({ bucket, region, credentials }: StorageCredential, domain?: string) {
  // Loaded with the first transfer: most starts of the studio don't need it.
  const { default: Cos } = await import('cos-nodejs-sdk-v5');
  const client = new Cos({
    SecretId: credentials.tmpSecretId,
    SecretKey: credentials.tmpSecretKey,
    SecurityToken: credentials.sessionToken,
    Domain: domain,
  });

  async function send(method: 'GET' | 'PUT', key: string, content?: ObjectContent) {
    const address = client.getObjectUrl(
      { Bucket: bucket, Region: region, Key: key, Method: method, Sign: true, Expires: 3600 },
      () => {},
    );
    let answer: Dispatcher.ResponseData;
    try {
      answer = await request(address, {
        method,
        headers: content && { 'Content-Type': content.type, 'Content-Length': String(content.size) },
        body: content?.body,
        dispatcher: connections,
        headersTimeout: idleMs,
        bodyTimeout: idleMs,
      });
    } catch (error) {
      throw new ObjectStorageError(networkFailureText(error));
    }
    if (answer.statusCode >= 200 && answer.statusCode < 300) return answer.body;
    const text = await answer.body.text().catch(() => '');
    const reason = /<Message>([^<]*)<\/Message>/.exec(text)?.[1];
    throw new ObjectStorageError(reason || `HTTP ${answer.statusCode}`, answer.statusCode);
  }

  return {
    async put(key: string, content: ObjectContent): Promise<void> {
      await (await send('PUT', key, content)).dump();
    },
    get: (key: string): Promise<Readable> => send('GET', key),
  };
}
