import { useEffect, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { qelConfigFingerprint } from '@/common/agent/startParams';
import { together } from '@/common/together';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import { currentStartParams } from './startParams';

/** Whether the running agent was started with other settings than the present ones. */
export function useSettingsChanged(runningFingerprint: string | null): boolean {
  const [present, setPresent] = useState<string>();
  useEffect(() => {
    let isOver = false;
    const compute = async () => {
      const fingerprint = await qelConfigFingerprint(currentStartParams());
      if (!isOver) setPresent(fingerprint);
    };
    void compute();
    return together(subscribeConfigs(compute), useApiConfigStore.subscribe(compute), () => {
      isOver = true;
    });
  }, []);
  return runningFingerprint !== null && present !== undefined && present !== runningFingerprint;
}
