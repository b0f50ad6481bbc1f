/*
 * Fetches the public page behind a share link and picks the film's words from it. The link is
 * followed to the address that answers; for 抖音, the film's number in that address leads to a
 * second, plainer page. The texts of both go into one list, the plainer page's first, from which
 * `pickCopyText` chooses. `roadTo` decides for an address how it is reached.
 */
import { networkFailureText } from '../../http/exchange';
import { createPublicRoad, RefusedAddress } from '../../http/publicRoad';
import { type AddressRoad, requestWithRedirects } from '../../http/requestWithRedirects';
import type { Installation } from '../../installation';
import { type PageCopy, pickCopyText } from './copyText';
import { collectPageTexts } from './pageTexts';
import { isHomePage, platformOf, type ShareLink } from './platforms';

const largestPage = 2_000_000;
const timeoutMs = 18_000;

/** Platforms give their plainest page to telephones. */
const headers = {
  'User-Agent': 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148',
  'Accept-Language': 'zh-CN,zh;q=0.9',
};

interface SharePage {
  text: string;
  /** The address that answered. */
  url: URL;
}

async function fetchPage(address: URL, roadTo: (url: URL) => AddressRoad): Promise<SharePage> {
  const signal = AbortSignal.timeout(timeoutMs);
  const decoder = new TextDecoder();
  let text = '';
  try {
    const {
      response,
      address: last,
      tooManyRedirects,
    } = await requestWithRedirects(address.href, {
      headers,
      maxRedirects: 10,
      isRedirect: status => [301, 302, 307, 308].includes(status),
      roadTo,
      signal,
    });
    try {
      const { statusCode = 0 } = response;
      if (tooManyRedirects) throw new Error('重定向次数过多');
      if (statusCode >= 400) throw new Error(`HTTP ${statusCode}`);
      for await (const piece of response) {
        // `stream: true` holds back a character whose bytes are split between two pieces; without
        // it, both halves would come out as replacement characters.
        text += decoder.decode(piece, { stream: true });
        if (text.length >= largestPage) break;
      }
    } finally {
      // Also reached when a status throws before the body is read, which would otherwise leave the
      // response open.
      response.destroy();
    }
    // The last piece may have gone over the limit. The limit counts UTF-16 units, not bytes.
    return { text: text.slice(0, largestPage), url: new URL(last) };
  } catch (error) {
    // The signal is asked, not the error, since an abort can surface as some other network error.
    if (signal.aborted) throw new Error('请求超时');
    throw error instanceof RefusedAddress ? error : new Error(networkFailureText(error), { cause: error });
  }
}

/** 抖音 has a plainer page for a film than the one that its links lead to. */
function plainPageOf({ pathname, href }: URL, platform: string): URL | undefined {
  const id = platform === '抖音' && /\/(?:share\/)?video\/(\d+)/.exec(pathname)?.[1];
  const page = id && `https://www.iesdouyin.com/share/video/${id}/`;
  // No second fetch where the links have already led to the plain page.
  return page && page !== href ? new URL(page) : undefined;
}

/** Public addresses only, and the practice pages of this installation where it has some. */
function createShareRoad(installation: Installation): (url: URL) => AddressRoad {
  const roadTo = createPublicRoad(installation, '分享页面');
  return url => {
    if (!installation.sharePages || !platformOf(url.hostname)) return roadTo(url);
    // With a template that ends in `/{Host}`, the path `/short` on v.douyin.com becomes
    // `/v.douyin.com/short` on the practice service.
    const start = installation.sharePages.replace('{Host}', url.host);
    return { through: new URL(start + url.pathname + url.search) };
  };
}

/** The words of a film as its public page gives them. Empty texts when there are none. */
export async function extractFromSharePage(
  { url, platform }: ShareLink,
  installation: Installation,
): Promise<PageCopy> {
  const roadTo = createShareRoad(installation);
  const first = await fetchPage(url, roadTo);
  if (isHomePage(first.url)) throw new Error('分享链接已失效，或需要完整的分享口令（跳转到了平台首页）');
  const plainPage = plainPageOf(first.url, platform);
  // The plainer page is an extra: if it fails, the first page's texts still count.
  const plain = plainPage && (await fetchPage(plainPage, roadTo).catch(() => undefined));
  return pickCopyText([plain, first].flatMap(page => (page ? collectPageTexts(page.text) : [])));
}
