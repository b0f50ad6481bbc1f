import type { AccountCredentials } from '@/common/results';
import { readAccountCredentials } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { createSiteClient, type SiteClientOptions, type SiteProxy, type SiteRequest } from './siteRequests';

type Family = 'Billing' | 'Checkin' | 'RealPerson' | 'SecretCode';

const proxyOf = (family: Family): SiteProxy => ({
  get: platformHost.http[`apiProxy${family}Get`],
  post: family === 'Billing' ? undefined : platformHost.http[`apiProxy${family}Post`],
});

/** Requests to one family of the site's paths, by the road that this edition has, as whoever is logged in now. */
export function createFamilyClient(family: Family, options: SiteClientOptions = {}) {
  return <Data>(
    method: 'GET' | 'POST',
    path: string,
    { query, body = {} }: SiteRequest = {},
    credentials: AccountCredentials = readAccountCredentials(),
  ): Promise<Data> => {
    const hostProxy = platformHost.kind === 'desktop' ? proxyOf(family) : undefined;
    return createSiteClient({ hostProxy, ...options })<Data>(method, path, credentials, { query, body });
  };
}
