import { useAuthState } from '@/account/authState';
import { logout } from '@/account/logout';
import { createLog } from '@/common/log';
import { onWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { getCurrentConfigs, subscribeConfigs } from '@/platform/features/currentConfigs';
import { holdsDataOfOtherAccount, readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { startProjectCloudSync } from '@/projects/cloud/start';
import { cloudSync } from '@/storage/cloudSync';
import { claimLocalData } from '@/storage/sync/accountSwitch/claimLocalData';
import { readLastOwner, readSwitchState, useAccountSwitch } from '@/storage/sync/accountSwitch/state';
import { dropMediaDownloads } from '@/storage/sync/media/downloadQueue';
import { startCloudSync } from '@/storage/sync/start';

const log = createLog('cloudSync');

/** What the syncs run for: an account, or none, and the switches of `cloud_storage`. */
let current: { owner: string; switches: string } | undefined;
let stopProjectSync: (() => void) | undefined;

function stopSyncs() {
  stopProjectSync?.();
  stopProjectSync = undefined;
  void cloudSync.stop();
  platformHost.cloudMedia.stop?.();
  dropMediaDownloads();
}

async function startSyncs(session: NonNullable<typeof current>) {
  // A switch that was interrupted is finished even when nobody is signed in.
  const holder = session.owner || readSwitchState()?.to;
  if (platformHost.kind !== 'web' && holder && !(await claimLocalData(holder))) return;
  if (!session.owner || session !== current) return;
  platformHost.cloudMedia.start?.();
  if (platformHost.capabilities.localFiles && getCurrentConfigs().cloud_storage.projects) {
    stopProjectSync = startProjectCloudSync(session.owner);
  }
  await startCloudSync(session.owner);
}

async function follow(): Promise<void> {
  const { isAuthenticated, isBootstrapping } = useAuthState.getState();
  const owner = isAuthenticated && !isBootstrapping && !holdsDataOfOtherAccount() ? readAccountId() : '';
  // The switches arrive after the page.
  const switches = JSON.stringify(getCurrentConfigs().cloud_storage);
  const isSame = current?.owner === owner && current.switches === switches;
  if (isSame || useAccountSwitch.getState().phase === 'failed') return;
  current = { owner, switches };
  stopSyncs();
  await startSyncs(current).catch(error => log.error('同步未能启动', error));
}

/** For the page's life: keeps the syncs running for whoever is signed in. */
export function startSyncSession(): void {
  onWindowEvent('tavrel:cloud-quota-exceeded', () => {
    toast.warning(
      '云端存储空间已满，素材已暂停上传，其他设备打开项目会缺图；在网页版彻底删除项目可腾出空间，之后会自动继续',
    );
  });
  onWindowEvent('tavrel:uploads-given-up', ({ hashes }) => {
    // On a desktop they are safe on its disk, and their projects tell of them.
    if (platformHost.kind !== 'web') return;
    toast.warning(
      `${hashes.length} 个素材没能上传到云端（超过 200MB 或格式不支持），只保存在这台浏览器里，请及时下载保存`,
      { id: 'uploads-given-up', duration: Number.POSITIVE_INFINITY },
    );
  });
  useAuthState.subscribe(follow);
  subscribeConfigs(follow);
  void follow();
}

/** Goes on with a change of account that failed. */
export async function retryAccountSwitch(): Promise<void> {
  const owner = readSwitchState()?.to ?? (readAccountId() || readLastOwner());
  if (!owner || !(await claimLocalData(owner))) return;
  current = undefined;
  void follow();
}

/** Brings the earlier account's data back. The new account is signed out, or they would be moved again at once. */
export async function rollBackAccountSwitch(): Promise<void> {
  const earlier = readSwitchState()?.from ?? readLastOwner();
  if (earlier && (await logout()).success && (await claimLocalData(earlier))) await follow();
}
