import type { PendingUpdate } from '@/common/bridge/updateApi';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { compareVersions } from '@/common/versions';
import { trackEvent } from '../telemetry/trackEvent';

/** What became of the update that was last downloaded. */
export type PendingClass = 'none' | 'installed' | 'not_applied' | 'resume' | 'stale';

export function classifyPending(
  pending: PendingUpdate | null,
  running: string,
  offered: string | undefined,
): PendingClass {
  if (!pending) return 'none';
  // A still newer version that was installed by hand counts too, or the user would be advised at every start.
  if (compareVersions(running, pending.version) >= 0) return 'installed';
  if (offered !== pending.version) return 'stale';
  return pending.installAttempts > 0 ? 'not_applied' : 'resume';
}

/** Reports how an update ended, once however often the studio starts. */
export function reportUpdateSettle(action: PendingClass, pending: PendingUpdate, running: string): void {
  const { version, downloadedAt, installAttempts } = pending;
  const marker = `${action}:${version}:${downloadedAt}`;
  if (readSetting(settingsKeys.updateSettled) === marker) return;
  writeSetting(settingsKeys.updateSettled, marker);
  trackEvent('update.settle', {
    status: action === 'installed' ? 'success' : 'failed',
    to_version: version,
    reason: action,
    running_version: running,
    ...(installAttempts > 0 && { install_attempts: installAttempts }),
    ...(downloadedAt > 0 && { pending_age_ms: Math.max(0, Date.now() - downloadedAt) }),
  });
}
