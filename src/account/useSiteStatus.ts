import { useEffect } from 'react';
import { create } from 'zustand';
import { createSingleFlight } from '@/common/async';
import type { SiteStatus } from '@/common/bridge/paymentApi';
import { getSiteStatus } from './siteStatus';

const useLastStatus = create<SiteStatus>()(() => ({}));
const loads = createSingleFlight<'status', SiteStatus>();

/** What the site offers: what was last heard of it, until it has answered anew. */
export function useSiteStatus(): SiteStatus {
  useEffect(() => {
    loads.run('status', getSiteStatus).then(
      status => useLastStatus.setState(status, true),
      () => {},
    );
  }, []);
  return useLastStatus();
}
