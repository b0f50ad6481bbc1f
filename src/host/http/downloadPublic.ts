import { redactUrl } from '@/common/redact';
import { networkFailureText } from './exchange';
import { RefusedAddress } from './publicRoad';
import { type AddressRoad, requestWithRedirects } from './requestWithRedirects';

export interface PublicDownload {
  roadTo(url: URL): AddressRoad;
  /** Begins the messages, as "远程图片". */
  what: string;
  accept: string;
  /** For all of it, redirects included. */
  timeoutMs: number;
  maxBytes: number;
  maxRedirects: number;
}

const isRedirect = (status: number) => [301, 302, 303, 307, 308].includes(status);

/** More came than the caller takes. */
export class OversizeDownload extends Error {}

/** The bytes at an address that somebody else has written. Fails with a text for the user. */
export async function downloadPublic(
  address: string,
  { roadTo, what, accept, timeoutMs, maxBytes, maxRedirects }: PublicDownload,
): Promise<Buffer> {
  const signal = AbortSignal.timeout(timeoutMs);
  const failAs = (stage: string) => (error: unknown) => {
    if (error instanceof RefusedAddress || error instanceof OversizeDownload) throw error;
    if (signal.aborted) throw new Error(`${what}请求超时（${timeoutMs}ms）：${redactUrl(address)}`);
    throw new Error(`${what}${stage}：${networkFailureText(error)}`, { cause: error });
  };
  const { response, tooManyRedirects } = await requestWithRedirects(address, {
    headers: { Accept: accept },
    isRedirect,
    maxRedirects,
    roadTo,
    signal,
  }).catch(failAs('请求失败'));

  async function read(): Promise<Buffer> {
    const { statusCode = 0, statusMessage = '', headers } = response;
    if (tooManyRedirects) throw new Error(`${what}重定向次数过多`);
    if (isRedirect(statusCode)) throw new Error(`${what}重定向缺少 Location：HTTP ${statusCode}`);
    if (statusCode !== 200) throw new Error(`${what}下载失败：HTTP ${statusCode} ${statusMessage}`.trim());
    if (Number(headers['content-length']) > maxBytes)
      throw new OversizeDownload(`${what} Content-Length 超过 ${maxBytes} 字节`);
    const pieces: Buffer[] = [];
    let size = 0;
    const receive = async () => {
      for await (const piece of response) {
        size += piece.length;
        if (size > maxBytes) throw new OversizeDownload(`${what}响应超过 ${maxBytes} 字节`);
        pieces.push(piece);
      }
    };
    await receive().catch(failAs('响应读取失败'));
    return Buffer.concat(pieces);
  }
  return read().finally(() => response.destroy());
}
