import type { IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import { z } from 'zod';
import { isVersion } from '@/common/versions';
import { ChecksumMismatchError, checkAddress, downloadArtifact } from '../http/downloadArtifact';
import { requestWithRedirects } from '../http/requestWithRedirects';

const feedEntry = z.object({
  version: z.string().refine(isVersion),
  /** Beside the feed. */
  file: z.string().min(1),
  size: z.int().positive(),
  sha256: z.string().regex(/^[0-9a-f]{64}$/),
});

export type FeedEntry = z.infer<typeof feedEntry>;

/** A release holds compiled packages, so each system and processor has a feed of its own. */
export const feedPath = `${process.platform}-${process.arch}/latest.json`;

export const damagedArchive = '安装包已损坏，未通过校验，请重新下载。';

async function get(address: URL): Promise<IncomingMessage> {
  const idleTimeout = { ms: 60_000, message: 'ETIMEDOUT' };
  const { response } = await requestWithRedirects(address.href, { checkAddress, idleTimeout });
  if (response.statusCode === 200) return response;
  response.destroy();
  throw new Error(`status code ${response.statusCode}`);
}

/** `namedBy` is the service that gave the address: who can change its answer can name a feed of their own. */
export function openFeed(baseUrl: string, namedBy: string, backoffMs = [1000, 3000, 10_000]) {
  const feed = new URL(feedPath, baseUrl.replace(/\/*$/, '/'));
  checkAddress(new URL(namedBy));
  checkAddress(feed);
  return {
    async latest(): Promise<FeedEntry> {
      const entry = feedEntry.safeParse(await json(await get(feed)).catch(() => undefined));
      if (entry.success) return entry.data;
      throw new Error('发布源的版本信息无法识别，请稍后重试。');
    },
    /** Fails unless the file is, byte for byte, what the entry promised. What has come in stays for the next call. */
    async download(entry: FeedEntry, target: string, onBytes: (transferred: number) => void): Promise<void> {
      const url = new URL(entry.file, feed).href;
      await downloadArtifact({
        artifact: { url, sha256: entry.sha256, sizeBytes: entry.size },
        destPath: target,
        signal: new AbortController().signal,
        onProgress: ({ receivedBytes }) => onBytes(receivedBytes),
        backoffMs,
      }).catch(error => {
        throw error instanceof ChecksumMismatchError ? new Error(damagedArchive) : error;
      });
    },
  };
}

export type Feed = ReturnType<typeof openFeed>;
