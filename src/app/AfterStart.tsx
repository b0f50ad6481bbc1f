import { Suspense, useEffect, useState } from 'react';
import { whenIdle } from '@/common/whenIdle';
import { LateNothing } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';

const UnaskedScreens = latePart(async () => (await import('./UnaskedScreens')).UnaskedScreens, LateNothing);

/** Windows that come up without being asked for. Their code loads once the home has drawn and has nothing to do. */
export function AfterStart() {
  const [isIdle, setIdle] = useState(false);
  useEffect(
    () =>
      whenIdle(() => {
        setIdle(true);
        // From then on it stands between the page and the pictures of other sites, at every start.
        navigator.serviceWorker?.register('/pictures.js').catch(() => {});
      }, 1000),
    [],
  );
  return <Suspense>{isIdle && <UnaskedScreens />}</Suspense>;
}
