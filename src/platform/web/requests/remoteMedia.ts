/*
 * Gets media from their addresses, either as bytes for the page or as a copy that the back end
 * puts into the account's cloud. fetchMediaBlob picks the way by the address: data and blob
 * addresses are read locally, files of the page's own origin are fetched directly, and other http
 * addresses go through /api/media/fetch. ingestRemoteMedia leaves the whole transfer to the back
 * end and returns what it says of the stored medium; canBeIngested tells beforehand whether an
 * address suits that.
 */
import { isContentHash } from '@/common/contentHash';
import { isRecord } from '@/common/isRecord';
import { localUrlToBlob } from '@/common/localUrl';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import { textOrEmpty } from '@/common/texts';
import { apiFetch } from '../../apiFetch';
import { type Medium, unknownType } from '../media/rows';
import { readSteadily } from '../storage/objectTransfer';
import { askBackEnd, type BackEndAnswer, httpFailure, readAnswer } from './backEnd';

const silenceMs = 60_000;
/** The back end answers when it has the whole medium. */
const ingestMs = 600_000;

const unreadable = '素材地址无法解析';

function parseAddress(address: string): URL | undefined {
  const page = globalThis.location?.href ?? 'http://localhost/';
  return URL.canParse(address, page) ? new URL(address, page) : undefined;
}

const isOwn = ({ origin }: URL) => origin === globalThis.location?.origin;
const isHttp = ({ protocol }: URL) => protocol === 'https:' || protocol === 'http:';
const statusOf = ({ status, fields }: BackEndAnswer) => `HTTP ${status} ${textOrEmpty(fields.code)}`.trim();

/** However it is spelled. An address in an imported project must not call the back end with the user's cookie. */
function isApiPath(path: string): boolean {
  try {
    // Decoding and folding the slashes first lets the URL parser resolve what was hidden:
    // "/x/..%2FAPI//me" turns into "/x/../API/me" and then "/API/me", which the test finds in any
    // case of letters.
    const plain = new URL(decodeURIComponent(path).replace(/[\\/]+/g, '/'), 'http://path');
    return /^\/api(\/|$)/i.test(plain.pathname);
  } catch {
    // A path that can't be decoded, such as "/%zz", counts as an API path and is refused.
    return true;
  }
}

async function fetchOwnFile({ href, pathname }: URL): Promise<Blob> {
  if (isApiPath(pathname)) throw new Error(`下载素材失败：不能以接口地址作为素材 ${pathname}`);
  const response = await fetch(href);
  if (!response.ok) throw new Error(`下载素材失败（HTTP ${response.status}）：${pathname}`);
  const blob = await response.blob();
  // A good status isn't enough, because a web server may answer an unknown path with an HTML page.
  if (/^(image|video|audio)\//.test(blob.type)) return blob;
  throw new Error(`下载素材失败：不是媒体文件（${blob.type || '无类型'}）${pathname}`);
}

/** The bytes behind a media address. Those of other sites come through the back end, which their rules don't bind. */
export async function fetchMediaBlob(address: string): Promise<Blob> {
  if (/^(data|blob):/.test(address)) return localUrlToBlob(address);
  const url = parseAddress(address);
  if (!url) throw new Error(`下载素材失败：${unreadable}`);
  // Tested again after parsing, which trims blanks and lowers the scheme: " DATA:image/png,…"
  // fails the first test and is caught here.
  if (/^(data|blob):/.test(url.href)) return localUrlToBlob(url.href);
  if (isOwn(url)) return fetchOwnFile(url);
  if (!isHttp(url)) throw new Error(`下载素材失败：不支持的地址协议 ${url.protocol}`);
  return readSteadily(silenceMs, async signal => {
    // The parsed href is plain ASCII, which a header needs; an address typed with Chinese
    // characters would make fetch throw.
    const response = await apiFetch('/api/media/fetch', { headers: { 'X-Media-Url': url.href }, signal });
    if (response.ok) return response;
    throw new Error(`下载素材失败（${statusOf(await readAnswer(response))}）：${url.host}${url.pathname}`);
  });
}

export function canBeIngested(address: string): boolean {
  const url = parseAddress(address);
  return url !== undefined && isHttp(url) && !isOwn(url);
}

/** Has the back end fetch a medium straight into the account's cloud. */
export async function ingestRemoteMedia(address: string): Promise<Medium> {
  const answer = await askBackEnd('POST', '/api/media/ingest', { url: address }, ingestMs);
  const data = isRecord(answer.fields.data) ? answer.fields.data : {};
  const [hash, ext] = [textOrEmpty(data.hash), textOrEmpty(data.ext)];
  // A good status without a valid hash and an extension counts as a failure, since the medium
  // couldn't be found again by them.
  if (answer.ok && isContentHash(hash) && ext) {
    const mime = textOrEmpty(data.mime) || mimeTypeForExtension(ext) || unknownType;
    // A missing or unreadable size becomes 0, so it doesn't prove that the medium is empty.
    return { hash, ext, size: Number(data.size) || 0, mime };
  }
  // Only the host and path go into the message; the query is left out, as it often holds a
  // signature. A relative address isn't resolved here and gives the text for unreadable ones.
  const url = URL.canParse(address) && new URL(address);
  const place = url ? url.host + url.pathname : unreadable;
  throw httpFailure(
    `服务端取回素材失败（${statusOf(answer)}）：${place}`,
    answer.status,
    textOrEmpty(answer.fields.code),
  );
}
