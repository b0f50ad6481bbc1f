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

const RETRY_MS = 10_000;

export function useSiteLoginOptions(enabled = true): SiteLoginOptions {
  const [options, setOptions] = useState<SiteLoginOptions>({ ...defaultLoginOptions, loading: enabled });
  useEffect(() => {
    if (!enabled) return setOptions(defaultLoginOptions);
    let live = true;
    let retry: ReturnType<typeof setTimeout> | undefined;
    function read() {
      Promise.all([getSiteStatus(), canAuthoriseWithWeChat()]).then(
        ([status, wechatAvailable]) => live && setOptions(readLoginOptions(status, wechatAvailable)),
        () => {
          if (!live) return;
          setOptions(defaultLoginOptions);
          // The agreements that the site asks for must appear once it can be reached.
          retry = setTimeout(read, RETRY_MS);
        },
      );
    }
    read();
    return () => {
      live = false;
      clearTimeout(retry);
    };
  }, [enabled]);
  return options;
}
