import type { AccountCredentials } from '@/common/results';
import { readAccountCredentials } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import {
  createSiteClient,
  type SiteClientOptions,
  type SiteMethod,
  type SiteProxy,
  type SiteRequest,
} from './siteRequests';

type WritableFamily = 'Checkin' | 'RealPerson' | 'SecretCode' | 'Distribution';
type Family = 'Billing' | 'TradeWallet' | WritableFamily;

const isWritable = (family: Family): family is WritableFamily =>
  family !== 'Billing' && family !== 'TradeWallet';

const proxyOf = (family: Family): SiteProxy => ({
  get: platformHost.http[`apiProxy${family}Get`],
  post: isWritable(family) ? platformHost.http[`apiProxy${family}Post`] : undefined,
  put: family === 'Distribution' ? platformHost.http.apiProxyDistributionPut : undefined,
});

/** Requests to one family of the site's paths, by the road that this edition has, as whoever is logged in now. */
export function createFamilyClient(family: Family, options: SiteClientOptions = {}) {
  return <Data>(
    method: SiteMethod,
    path: string,
    { query, body = {} }: SiteRequest = {},
    credentials: AccountCredentials = readAccountCredentials(),
  ): Promise<Data> => {
    const hostProxy = platformHost.kind === 'desktop' ? proxyOf(family) : undefined;
    return createSiteClient({ hostProxy, ...options })<Data>(method, path, credentials, { query, body });
  };
}
