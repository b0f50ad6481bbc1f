import { useEffect, useState } from 'react';
import { platformHost } from '@/platform/platformHost';

/** The captcha that the browser edition's back end asks for; nothing in the desktop edition. */
export function useCaptchaSiteKey(): string | undefined {
  const [siteKey, setSiteKey] = useState<string>();
  useEffect(() => {
    let live = true;
    platformHost.auth.sessionConfig?.().then(
      config => live && setSiteKey(config.turnstileSiteKey ?? undefined),
      () => {},
    );
    return () => {
      live = false;
    };
  }, []);
  return siteKey;
}
