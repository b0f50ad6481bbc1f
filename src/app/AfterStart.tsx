import { Suspense, useEffect, useState } from 'react';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';

const UnaskedScreens = latePart(async () => (await import('./UnaskedScreens')).UnaskedScreens, LateNothing);

/** What comes up without being asked for. Its code loads once the home has drawn and has nothing to do. */
export function AfterStart() {
  const [isIdle, setIdle] = useState(false);
  useEffect(() => {
    const idle = requestIdleCallback(
      () => {
        setIdle(true);
        // From then on it stands between the page and the pictures of other sites, at every start.
        navigator.serviceWorker?.register('/pictures.js').catch(() => {});
      },
      { timeout: 1000 },
    );
    return () => cancelIdleCallback(idle);
  }, []);
  return <Suspense>{isIdle && <UnaskedScreens />}</Suspense>;
}
