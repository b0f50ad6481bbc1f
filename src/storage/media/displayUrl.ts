import { canonicalAssetUrl, decodeAssetText, isAssetReference, toAssetUrl } from '@/common/assetUrl';
import { createSingleFlight } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { platformHost } from '@/platform/platformHost';
import { readAssetAsBlob } from './assetBytes';

/** Object URLs of the browser edition. One that was long unused is made again when it is needed. */
const objectUrls = new LruMap<string, string>(1000, url => URL.revokeObjectURL(url));
const loading = createSingleFlight<string, string>();

/** The address that `resolveAssetDisplayUrl` has already made for an asset URL. */
export function peekAssetDisplayUrl(assetUrl: string): string | undefined {
  return objectUrls.get(canonicalAssetUrl(assetUrl));
}

/**
 * An address that the page can load. The desktop edition serves asset URLs themselves. In the browser edition an
 * answer that still begins with "asset:" means that the medium is not on this device.
 */
export async function resolveAssetDisplayUrl(assetUrl: string): Promise<string> {
  if (platformHost.capabilities.localFiles || !isAssetReference(assetUrl)) return assetUrl;
  const known = peekAssetDisplayUrl(assetUrl);
  if (known) return known;
  return loading.run(canonicalAssetUrl(assetUrl), async () => {
    const { blob } = await readAssetAsBlob(assetUrl, 'application/octet-stream');
    if (!blob) return assetUrl;
    const url = URL.createObjectURL(await toBitmap(blob));
    objectUrls.set(canonicalAssetUrl(assetUrl), url);
    return url;
  });
}

/** An address that the page can load, also from inside an earlier version's asset URL. Null when there is none. */
export async function resolveAssetUrl(url: string | null | undefined): Promise<string | null> {
  if (!url) return null;
  if (!isAssetReference(url)) return url;
  if (!url.startsWith('asset://')) return null;
  const wrapped = decodeAssetText(url.slice('asset://'.length)).replace(/^\/+/, '');
  return /^(data:|blob:|https?:\/\/)/.test(wrapped) ? wrapped : resolveAssetDisplayUrl(url);
}

/**
 * The address for a media element. Older projects and imports carry file paths and `file://` addresses, which the
 * page can load only as asset URLs.
 */
export function toDisplayMediaUrl(address: string | null | undefined): string {
  if (!address) return '';
  if (/^(data:|blob:|https?:\/\/|asset:)/.test(address)) return address;
  if (!address.startsWith('file://')) return toAssetUrl(address);
  if (!URL.canParse(address)) return address.replace('file://', 'asset://');
  const { host, pathname } = new URL(address);
  // A host is the server of a network share.
  return toAssetUrl(`${host && `//${host}`}${decodeAssetText(pathname)}`);
}

/** A short key for caches. A data URL is megabytes long, and a map would keep all of it alive. */
export function mediaUrlKey(url: string): string {
  if (url.length <= 1024) return url;
  let [low, high] = [0x811c9dc5, 0x01000193];
  for (let index = 0; index < url.length; index++) {
    const code = url.charCodeAt(index);
    low = Math.imul(low ^ code, 0x01000193);
    high = Math.imul(high ^ code, 0x5bd1e995) ^ (high >>> 15);
  }
  return `${url.length}:${low >>> 0}:${high >>> 0}`;
}
