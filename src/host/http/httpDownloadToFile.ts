import { createHash } from 'node:crypto';
import { createWriteStream, openAsBlob } from 'node:fs';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { refuseForeignDocument } from '@/common/webPage';
import { replaceFile } from '../storage/replaceFile';
import { requestWithRedirects } from './requestWithRedirects';

interface DownloadOptions {
  headers?: Record<string, string>;
  maxRedirects?: number;
  /** The beginning of a failure's text. */
  failure?: string;
}

export interface DownloadedFile {
  /** The SHA-256, computed while the bytes came in. */
  hash: string;
  size: number;
  mimeType?: string;
}

const silenceLimit = 120_000;

/** Saves the medium behind an address. A download that fails, ends early or brings a web page leaves no file. */
export async function httpDownloadToFile(
  address: string,
  target: string,
  { headers, maxRedirects, failure = 'Failed to download video' }: DownloadOptions = {},
): Promise<DownloadedFile> {
  const { response } = await requestWithRedirects(address, {
    headers,
    maxRedirects,
    idleTimeout: { ms: silenceLimit, message: `下载超时：${silenceLimit / 1000} 秒内没有收到数据` },
  });
  if (response.statusCode !== 200) {
    response.destroy();
    throw new Error(`${failure}: HTTP ${response.statusCode}`);
  }
  const hash = createHash('sha256');
  let size = 0;
  async function* counted(body: Readable) {
    for await (const chunk of body) {
      hash.update(chunk);
      size += chunk.length;
      yield chunk;
    }
  }
  const write = async (part: string) => {
    await pipeline(response, counted, createWriteStream(part));
    await refuseForeignDocument(await openAsBlob(part));
  };
  await replaceFile(target, write).catch(error => {
    throw error.code === 'ECONNRESET'
      ? new Error('下载中断：连接在文件传完之前断开了', { cause: error })
      : error;
  });
  const mimeType = response.headers['content-type']?.split(';')[0]?.trim().toLowerCase();
  return { hash: hash.digest('hex'), size, mimeType: mimeType || undefined };
}
