import { assetRoadPath, isGatewayAddress } from '@/common/bridge/roads';

const assetStart = /(^|[\s,("'])asset:\/\//gi;
const assetRoad = location.origin + assetRoadPath;

export const mayHoldAsset = (text: string) => text.includes('asset://');

/** A URL, a `srcset` or a style with every `asset:` address in the form that the browser can load. */
export function toLoadable(text: string): string {
  return mayHoldAsset(text) ? text.replace(assetStart, `$1${assetRoad}`) : text;
}

const [roadStart = '', roadEnd = ''] = tavrelFacts.gatewayRoad.split('*');

/** The address as the page wrote it. Pages store what they read back, so they must never see the other form. */
export function toWritten(text: string): string {
  const end = text.startsWith(roadStart) ? text.indexOf(roadEnd) : -1;
  if (end !== -1) return text.slice(end + roadEnd.length);
  return text.includes(assetRoad) ? text.replaceAll(assetRoad, 'asset://') : text;
}

/** Each name has six connections, and answers may take minutes. */
const roadNames = 32;
let lastRoad = 0;

/** Where to send a request for this address. */
export function requestAddress(address: string): string {
  const loadable = toLoadable(address);
  if (!isGatewayAddress(loadable, tavrelFacts.gateway)) return loadable;
  lastRoad = (lastRoad + 1) % roadNames;
  return roadStart + lastRoad + roadEnd + loadable;
}
