import { isAssetReference } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { noteAssetRead } from './assetBytes';
import { peekAssetDisplayUrl, resolveAssetDisplayUrl } from './displayUrl';
import { platformMedia } from './platformMedia';

const log = createLog('canvasSafeMedia');

export interface PlayableUrl {
  url: string;
  /** When a signed address stops working. */
  expiresAt?: number;
  /** The medium can't be played, and why. */
  error?: string;
}

const signedUrls = new Map<string, Required<Omit<PlayableUrl, 'error'>>>();
const safetyMargin = 60_000;

/**
 * An address that a player can use and a canvas may draw. The browser edition plays videos from short-lived signed
 * addresses; a player asks for a `fresh` one when its address stops working.
 */
export async function resolveCanvasSafeUrl(url: string, { fresh = false } = {}): Promise<PlayableUrl> {
  if (platformHost.capabilities.localFiles || !isAssetReference(url)) return { url };
  const held = peekAssetDisplayUrl(url);
  if (held) return { url: held };

  const signed = signedUrls.get(url);
  if (signed && !fresh && signed.expiresAt > Date.now() + safetyMargin) return { ...signed };
  signedUrls.delete(url);

  const stream = await platformMedia()
    .resolveAssetStream?.(url)
    .catch(error => {
      log.warn('resolveAssetStream 意外抛错，回落 blob 路径', url, error);
      return undefined;
    });
  if (stream?.kind === 'remote') {
    const answer = { url: stream.url, expiresAt: stream.expiresAt };
    signedUrls.set(url, answer);
    noteAssetRead(url);
    return { ...answer };
  }
  if (stream?.kind === 'error') {
    noteAssetRead(url, stream.error);
    return { url, error: stream.error };
  }
  return { url: await resolveAssetDisplayUrl(url) };
}
