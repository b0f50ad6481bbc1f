/*
 * Tells the admin API that this installation is in use: at once, every half hour, and when the
 * page is shown again after a long enough gap.
 */
import { useEffect } from 'react';
import { every } from '@/common/every';
import { together } from '@/common/together';
import { callAdminApi } from '@/platform/adminApi';
import { getPageInstallId } from '@/platform/installId';
import { onPageVisible } from '@/platform/pageVisibility';
import { platformHost } from '@/platform/platformHost';
import { isTelemetryAllowed } from '@/platform/telemetry/trackEvent';

const everyMs = 1_800_000;
const shortestGapMs = 300_000;

async function sendHeartbeat(): Promise<void> {
  const { appVersion: version } = await platformHost.shell.getModuleVersion();
  // Asked anew at each beat, so turning telemetry off takes effect with the next one.
  if (!version || !isTelemetryAllowed()) return;
  const record = { install_id: getPageInstallId(), version, channel: 'stable', platform: 'web', arch: 'web' };
  await callAdminApi('POST', '/api/telemetry/heartbeat', record, 'telemetry');
}

function startHeartbeat(): () => void {
  let lastAt = 0;
  function beat() {
    // Noted before sending, so a failed beat counts too. After a beat at 12:00, a page shown at
    // 12:03 stays quiet, and one shown at 12:06 beats.
    lastAt = Date.now();
    sendHeartbeat().catch(() => {});
  }
  beat();
  return together(
    every(everyMs, beat),
    onPageVisible(() => Date.now() - lastAt >= shortestGapMs && beat()),
  );
}

/** Has the browser edition counted while somebody is logged in. On the desktop the host does that. */
export function useWebHeartbeat(userId: unknown): void {
  useEffect(
    () => (platformHost.kind === 'web' && userId !== undefined ? startHeartbeat() : undefined),
    [userId],
  );
}
