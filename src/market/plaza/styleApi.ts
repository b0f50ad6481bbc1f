import { callMarketplaceApi } from '@/platform/marketplaceApi';

/** A request of the style plaza in the user's name. It fails with a text for the user. */
export const callStyleApi = <Data = unknown>(
  method: Parameters<typeof callMarketplaceApi>[0],
  path: string,
  body?: unknown,
): Promise<Data> => callMarketplaceApi(method, path, body, 'STYLE_BUSINESS_ERROR');
