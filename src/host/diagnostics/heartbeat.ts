/*
 * Gathers version, machine, GPU, memory and screen facts into one signed request tied to the
 * installation id. Memory and GPU values are those already held by their sources, so no new
 * measurement is started here.
 */
import { cpus, release, totalmem } from 'node:os';
import type { HostServices } from '../services';
import { isTranslated } from '../system/isTranslated';
import { summarizeGpuInfo } from './gpu';
import type { MemorySamples } from './processMemory';
import type { WatchedWindow } from './records';

/** Lets the maker count the installations that are in use, and their machines. One that is lost is not repeated. */
export async function sendHostHeartbeat(
  { adminApi, account, version }: Pick<HostServices, 'adminApi' | 'account' | 'version'>,
  memory: MemorySamples,
  window: WatchedWindow | undefined,
): Promise<void> {
  // Without an id the installation could not be told from others, so nothing is sent.
  const installId = await adminApi.getOrCreateInstallId().catch(() => undefined);
  if (!installId) return;
  // A missing account gives NaN or 0 depending on how it is expressed. Both fail the check for a
  // positive integer below, and api_id is then undefined.
  const accountId = Number(account.getAccountId());
  const displays = (await window?.readDisplays()) ?? [];
  // Falls back to the first display when none is primary. With no displays at all, screen stays
  // undefined.
  const screen = displays.find(({ isPrimary }) => isPrimary) ?? displays[0];
  await adminApi.signedAdminApiFetch({
    method: 'POST',
    path: '/api/telemetry/heartbeat',
    identitySource: `install:${installId}`,
    body: {
      install_id: installId,
      version,
      channel: 'stable',
      platform: process.platform,
      arch: process.arch,
      os_release: release(),
      api_id: Number.isInteger(accountId) && accountId > 0 ? accountId : undefined,
      cpu_cores: cpus().length,
      mem_gb: Math.round(totalmem() / 1024 ** 3),
      is_translated: await isTranslated(),
      ...summarizeGpuInfo(window?.lastGpu()),
      renderer_rss_mb: memory.metrics().renderer_rss_mb,
      renderer_rss_peak_mb: memory.rendererPeakMb(),
      screen: screen && `${screen.width}x${screen.height}@${Number(screen.scaleFactor.toFixed(2))}`,
    },
  });
}
