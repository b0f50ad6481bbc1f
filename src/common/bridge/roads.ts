/**
 * How addresses that a browser can't load by itself travel to the host: the page's start-up script turns them into
 * paths on the page's own origin, and the host turns them back. What follows the "?" is the address as it was written.
 */
export const assetRoadPath = '/~asset?';
export const bridgePath = '/~bridge';
/** For members that hold the page until the host answers; the channel follows. */
export const blockingRoadPath = '/~ask?';
/** A POST has the browser forget everything that the page has stored: databases, settings and private files. */
export const forgetStoragePath = '/~forget';

/** A POST of a vector picture answers its bitmap. */
export const vectorRoadPath = '/~vector';
/** A picture of another site, whose address follows. */
export const pictureRoadPath = '/~picture?';

export interface GatewayPlaces {
  /** With its subdomains. Empty when the installation names none. */
  domain: string;
  /** Single origins beside it. */
  origins: readonly string[];
}

export function isGatewayAddress(address: string, { domain, origins }: GatewayPlaces): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname, origin } = new URL(address);
  if (protocol !== 'http:' && protocol !== 'https:') return false;
  if (origins.includes(origin)) return true;
  return domain !== '' && (hostname === domain || hostname.endsWith(`.${domain}`));
}
