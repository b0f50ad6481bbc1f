import { useEffect, useState } from 'react';
import { platformHost } from '@/platform/platformHost';
import { getSiteStatus } from '../siteStatus';
import { defaultLoginOptions, readLoginOptions, type SiteLoginOptions } from './loginOptions';

/** The desktop edition has a window for it; in a browser the web back end must be set up for it. */
async function canAuthoriseWithWeChat(): Promise<boolean> {
  const { auth, kind } = platformHost;
  if (kind !== 'web') return typeof auth.wechatOAuthLogin === 'function';
  return (await auth.sessionConfig?.())?.wechatOAuthWeb === true;
}

export function useSiteLoginOptions(enabled = true): SiteLoginOptions {
  const [options, setOptions] = useState<SiteLoginOptions>({ ...defaultLoginOptions, loading: enabled });
  useEffect(() => {
    if (!enabled) return setOptions(defaultLoginOptions);
    let live = true;
    Promise.all([getSiteStatus(), canAuthoriseWithWeChat()]).then(
      ([status, wechatAvailable]) => live && setOptions(readLoginOptions(status, wechatAvailable)),
      () => live && setOptions(defaultLoginOptions),
    );
    return () => {
      live = false;
    };
  }, [enabled]);
  return options;
}
