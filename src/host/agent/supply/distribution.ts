import { text } from 'node:stream/consumers';
import { checkAddress } from '../../http/downloadArtifact';
import { requestWithRedirects } from '../../http/requestWithRedirects';

export interface DistributionAnswer {
  status: number;
  contentType: string;
  body: Promise<string>;
}

/** Asks the server that publishes the agent's releases. What comes from there is run, so only a safe road leads there. */
export async function askDistribution(
  url: URL,
  { etag, signal }: { etag?: string; signal?: AbortSignal } = {},
): Promise<DistributionAnswer> {
  const { response } = await requestWithRedirects(url.href, {
    checkAddress,
    headers: { Accept: 'application/json', ...(etag && { 'If-None-Match': `"${etag}"` }) },
    idleTimeout: { ms: 30_000, message: '服务器没有响应' },
    signal,
  });
  const { statusCode = 0, headers } = response;
  // Read in any case: a connection with something left in it stays open. Not every caller waits for it.
  const body = text(response);
  body.catch(() => {});
  return { status: statusCode, contentType: headers['content-type'] ?? '', body };
}

export function distributionAddress(baseUrl: string, path: string, query: Record<string, string>): URL {
  const url = new URL(baseUrl.replace(/\/*$/, path));
  url.search = new URLSearchParams(query).toString();
  return url;
}
