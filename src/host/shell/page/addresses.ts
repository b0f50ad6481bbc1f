import { assetRoadPath, gatewayRoadPath, isGatewayAddress } from '@/common/bridge/roads';

const assetStart = /(^|[\s,("'])asset:\/\//gi;
const assetRoad = location.origin + assetRoadPath;

export const mayHoldAsset = (text: string) => text.includes('asset://');

/** A URL, a `srcset` or a style with every `asset:` address in the form that the browser can load. */
export function toLoadable(text: string): string {
  return mayHoldAsset(text) ? text.replace(assetStart, `$1${assetRoad}`) : text;
}

/** The same text as the page wrote it. Pages store what they read back, so they must never see the other form. */
export function toWritten(text: string): string {
  return text.includes(assetRoad) ? text.replaceAll(assetRoad, 'asset://') : text;
}

/** Where to send a request for this address. */
export function requestAddress(address: string): string {
  const loadable = toLoadable(address);
  return isGatewayAddress(loadable, tavrelFacts.gateway) ? gatewayRoadPath + loadable : loadable;
}
