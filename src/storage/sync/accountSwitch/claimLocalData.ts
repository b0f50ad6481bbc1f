import { createLog } from '@/common/log';
import { getSyncDb } from '@/platform/cloudMedia/syncDb';
import { cloudSync, syncedStores } from '../../cloudSync';
import { createAdapters } from '../adapters/createAdapters';
import { announceToOtherTabs } from '../tabChannel';
import { migrateAccountSwitch } from './migration';
import { holdsDataOf, readLastOwner, readSwitchState, useAccountSwitch } from './state';

const log = createLog('cloudSync');

/**
 * Desktop: nothing may sync for an account before this has answered true. Any number of callers and windows may ask at
 * once. A failure shows in `useAccountSwitch`; asking again goes on where it stopped.
 */
export async function claimLocalData(owner: string): Promise<boolean> {
  let hasMoved = false;
  function onBegin() {
    hasMoved = true;
    if (useAccountSwitch.getState().phase === 'idle') useAccountSwitch.setState({ phase: 'running' });
  }
  try {
    if (!holdsDataOf(owner)) await cloudSync.stop();
    await migrateAccountSwitch({ db: await getSyncDb(), adapters: createAdapters(), to: owner, onBegin });
    if (hasMoved) for (const store of syncedStores) announceToOtherTabs(store);
    useAccountSwitch.setState({ phase: 'idle' });
    return true;
  } catch (error) {
    log.error('切换账号数据失败', error);
    // Where only the sync is broken, the studio can be used without it.
    const isMixedUp = readSwitchState() || (readLastOwner() ?? owner) !== owner;
    useAccountSwitch.setState({ phase: isMixedUp ? 'failed' : 'idle' });
    return false;
  }
}
