import { removeSetting, settingsKeys } from '@/common/settings';
import type { SyncDb } from '@/platform/cloudMedia/syncDb';
import { databaseManager } from '../../services';
import type { CollectionAdapter } from '../adapters/collection';
import { syncLockName } from '../records';
import { type LocalOnlyRow, readLocalOnly, setLocalOnlyAside } from './localOnly';
import { type AccountSnapshot, captureCollections, replaceCollections } from './snapshot';
import { type AccountSwitchState, readLastOwner, readSwitchState } from './state';

/** Held while the collections change hands. */
export const accountSwitchLock = 'tq-account-switch';

const snapshotKey = (owner: string) => `snapshot|${owner}`;
/** The last switch that got as far as parking the old account's data. */
const parkedKey = 'account-switch';
const replacingStep = 4;

interface Migration {
  db: SyncDb;
  adapters: readonly CollectionAdapter[];
  to: string;
  /** Called when there turns out to be something to move. */
  onBegin?(): void;
}

/** Throws when refused: a step that isn't recorded must not be followed by the next. */
const writeState = (state: AccountSwitchState) =>
  databaseManager.lsSet(settingsKeys.accountSwitch, JSON.stringify(state));

/**
 * The browser writes settings to disk seconds later than databases, so after a kill they may know nothing of a switch
 * that has emptied the library already. The database then has the last word.
 */
async function unfinishedSwitch(db: SyncDb): Promise<AccountSwitchState | undefined> {
  const state = readSwitchState();
  const parked = await db.getPartition<AccountSwitchState>(parkedKey);
  if (!parked) return state;
  const isBehind = state
    ? state.at === parked.at && state.step < parked.step
    : readLastOwner() === parked.from;
  return isBehind ? parked : state;
}

async function complete({ db, adapters, onBegin }: Migration, state: AccountSwitchState) {
  const { from, to, at } = state;
  onBegin?.();
  const steps: Record<number, () => Promise<void>> = {
    2: () => setLocalOnlyAside(db, adapters, from),
    async 3() {
      await db.putPartition(snapshotKey(from), { ...(await captureCollections()), at });
      await db.putPartition(parkedKey, { ...state, step: replacingStep });
    },
    async [replacingStep]() {
      await replaceCollections(await db.getPartition<AccountSnapshot>(snapshotKey(to)));
      for (const adapter of adapters) adapter.notifyChanged();
    },
  };
  // The old account's engine may be in the middle of a step, here or in another window.
  await navigator.locks.request(syncLockName(from), async () => {
    writeState(state);
    for (let { step } = state; step <= replacingStep; step++) {
      await steps[step]?.();
      writeState({ ...state, step: step + 1 });
    }
    databaseManager.lsSet(settingsKeys.lastOwner, to);
    removeSetting(settingsKeys.accountSwitch);
  });
}

/**
 * Makes the synced collections those of `to`: the last account's are parked, and the ones that `to` left here come back.
 * A switch that was interrupted is finished first. Answers the records that belong to no account yet.
 */
export function migrateAccountSwitch(migration: Migration): Promise<LocalOnlyRow[]> {
  const { db, to } = migration;
  return navigator.locks.request(accountSwitchLock, async () => {
    const unfinished = await unfinishedSwitch(db);
    if (unfinished) await complete(migration, unfinished);
    const from = readLastOwner() ?? (await db.getPartition<AccountSwitchState>(parkedKey))?.to ?? to;
    if (from !== to) await complete(migration, { from, to, step: 1, at: Date.now() });
    else if (!readLastOwner()) databaseManager.lsSet(settingsKeys.lastOwner, to);
    return unfinished || from !== to ? readLocalOnly(db) : [];
  });
}
