import { openAsBlob } from 'node:fs';
import type { IncomingHttpHeaders } from 'node:http';
import { refuseForeignDocument } from '@/common/webPage';
import { replaceFile } from '../storage/replaceFile';
import { receiveFile } from './receiveFile';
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

/** By which a server tells whether its file is still the same. A weak tag may stand for other bytes. */
function versionOf({ etag, 'last-modified': modified }: IncomingHttpHeaders): string | undefined {
  return etag?.startsWith('W/') ? undefined : (etag ?? modified);
}

/**
 * Saves the medium behind an address. Where the server names the version of its file, a connection that breaks off is
 * taken up where it ended; else all is asked for once more. A download that fails or brings a web page leaves no file.
 */
export async function httpDownloadToFile(
  address: string,
  target: string,
  { headers, maxRedirects, failure = 'Failed to download video' }: DownloadOptions = {},
): Promise<DownloadedFile> {
  let version: string | undefined;
  async function request(size: number) {
    const rest = size > 0 && version && { Range: `bytes=${size}-`, 'If-Range': version };
    const { response } = await requestWithRedirects(address, {
      headers: { ...headers, ...rest },
      maxRedirects,
      idleTimeout: { ms: silenceLimit, message: `下载超时：${silenceLimit / 1000} 秒内没有收到数据` },
    });
    const { statusCode } = response;
    if (statusCode === 200) version = versionOf(response.headers);
    if (statusCode === 200 || (rest && statusCode === 206)) return response;
    response.destroy();
    throw new Error(`${failure}: HTTP ${statusCode}`);
  }

  const first = await request(0);
  const answers = [first];
  const file = await replaceFile(target, async path => {
    const ask = async (size: number) => answers.pop() ?? request(size);
    const received = await receiveFile({ path, ask, backoffMs: version ? undefined : [] });
    await refuseForeignDocument(await openAsBlob(path));
    return received;
  }).catch(error => {
    first.destroy();
    throw error.code === 'ECONNRESET'
      ? new Error('下载中断：连接在文件传完之前断开了', { cause: error })
      : error;
  });
  const mimeType = first.headers['content-type']?.split(';')[0]?.trim().toLowerCase();
  return { ...file, mimeType: mimeType || undefined };
}
