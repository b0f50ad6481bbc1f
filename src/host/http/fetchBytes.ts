import { largestMessage } from '@/common/bridge/wire';
import { redactUrl } from '@/common/redact';
import { requestWithRedirects } from './requestWithRedirects';

const silenceLimit = 60_000;
const followed = new Set([301, 302, 307, 308]);

/** Fetches an address's whole answer, for a page that may not ask the address itself. */
export async function fetchBytes(
  address: string,
  headers: Record<string, string> = {},
): Promise<{ buffer: Buffer; contentType: string }> {
  const { response, tooManyRedirects } = await requestWithRedirects(address, {
    headers,
    isRedirect: status => followed.has(status),
    idleTimeout: {
      ms: silenceLimit,
      message: `请求超时（${silenceLimit}ms 内无数据）: ${redactUrl(address)}`,
    },
  });
  const { statusCode, statusMessage } = response;
  if (statusCode !== 200) {
    response.destroy();
    throw new Error(tooManyRedirects ? 'Too many redirects' : `HTTP ${statusCode}: ${statusMessage}`);
  }
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of response) {
    size += chunk.length;
    // No page could be given more than this.
    if (size > largestMessage) throw new Error('文件过大，无法读取');
    chunks.push(chunk);
  }
  return {
    buffer: Buffer.concat(chunks),
    contentType: response.headers['content-type'] ?? 'application/octet-stream',
  };
}
