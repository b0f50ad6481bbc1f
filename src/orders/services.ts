/*
 * Ties the order book to the running page: databases, job locks, the logged-in account, the open
 * project and the user's dialogs all reach `createBook` from here. Order progress is written
 * through a patient store, while runs go straight to their own persistence. Two of the functions
 * hold an order back until its payer is there: `accessOf` waits for that account's key,
 * `whenHolding` for its data.
 */
import { getParloApiKey, getParloEndpoint, onAccountKey } from '@/account/apiConfig';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { openDocument } from '@/canvas/model/openDocument';
import { createSingleFlight, untilAborted, wait } from '@/common/async';
import { toast } from '@/kit/dialogs/toast';
import { makerBase } from '@/models/contract/endpoints';
import { confirmOrderingAgain } from '@/models/errors/waysOut';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { nodeWork, saveSoon } from '@/projects/services';
import { getOrdersDB, type Persistence, storePersistence } from '@/storage/collections/databases';
import { createPatientStore } from '@/storage/collections/patientStore';
import { countLocked, holdJobLock, unlessLocked, withJobLock } from '@/storage/jobLock';
import { holdsDataOf, useAccountSwitch } from '@/storage/sync/accountSwitch/state';
import { createBook } from './createBook';
import { inTheAir } from './inTheAir';
import { isOutdated } from './ledger';
import { noteOrder } from './notes';
import { createPresences } from './presence';
import type { OrderPlace, OrderRecord, RunRecord } from './records';

/** In a page without databases nothing may be ordered: nobody could say later what was paid for. */
function persistence<Item extends { id: string }>(store: string): Persistence<Item> {
  return (
    storePersistence<Item>(getOrdersDB, store) ?? {
      // Reading finds nothing and removing does nothing, but `put` rejects. A run awaits its `put`
      // before it sends, so it ends there with nothing charged.
      loadAll: async () => [],
      put: () => Promise.reject(new Error('no database')),
      remove: async () => {},
    }
  );
}

const orders = persistence<OrderRecord>('orders');
const lockOf = (name: string) => `order:${name}`;

/**
 * Without an account there is nobody to wait for. Otherwise that account must be logged in and its
 * key must be there: one without the other isn't enough.
 */
const hasAccess = (accountId: string | undefined) =>
  !accountId || (accountId === readAccountId() && getParloApiKey() !== undefined);

/**
 * Only the project is looked up anew, by the node's id. A place that belongs to no project keeps
 * it undefined.
 */
const placeNow = ({ projectId, ...place }: OrderPlace): OrderPlace => ({
  ...place,
  projectId: projectId && nodeWork.projectNow(projectId, place.id),
});

/** One question for all pictures of a node. */
const questions = createSingleFlight<string, boolean>();

/** The page's book of orders. */
export const orderBook = createBook({
  orders,
  progress: createPatientStore({
    persistence: orders,
    isOutdated,
    // An answered order is left in the set when its run has finished sending. It goes once its
    // newer state is stored.
    onWritten: ({ id }) => inTheAir.delete(id),
    onFailure: () => toast.error('生成进度暂时无法保存。请清理磁盘空间，保存之前不要关闭窗口。', 10_000),
  }),
  runs: persistence<RunRecord>('runs'),
  hold: (name, job) => withJobLock(lockOf(name), job),
  unlessHeld: (name, job) => unlessLocked(lockOf(name), job),
  holdRun: id => holdJobLock(lockOf(id)),
  // Counts the holders of the very name that `holdRun` takes, so both must go through `lockOf`.
  isAtWork: async id => (await countLocked(lockOf(id))) > 0,
  accountId: () => readAccountId() || undefined,
  requireAccess: requireGatewayKey,
  hasAccess,
  async accessOf(accountId, signal) {
    if (!hasAccess(accountId)) {
      // Another account may log in first, so each change of the key is checked against the payer.
      // `finally` removes the listener also when the signal ends the wait.
      let stop = () => {};
      const key = new Promise<void>(resolve => {
        stop = onAccountKey(() => hasAccess(accountId) && resolve());
      });
      await untilAborted(signal, key).finally(stop);
    }
    // Read after the wait, so that endpoint and key are those of the account that has just come
    // in.
    const apiEndpoint = getParloEndpoint();
    return { apiKey: getParloApiKey() ?? '', apiEndpoint, baseUrl: makerBase(apiEndpoint) };
  },
  async whenHolding(accountId, signal) {
    // A browser keeps one account's data at a time, and has them before the login ends.
    if (platformHost.kind === 'web' || holdsDataOf(accountId)) return;
    let stop = () => {};
    const claimed = new Promise<void>(resolve => {
      // The same wait as for the key, here for the moment when this device holds the payer's data.
      stop = useAccountSwitch.subscribe(() => holdsDataOf(accountId) && resolve());
    });
    await untilAborted(signal, claimed).finally(stop);
  },
  follow: createPresences({
    document: openDocument,
    projectId: () => currentProject()?.id,
    onProjectChange: useOpenProject.subscribe,
    placeNow,
    save: saveSoon,
  }),
  placeNow,
  // The part is left out of the key: slots 'a' and 'b' of one node that ask at the same time share
  // one answer.
  mayOrderAgain: ({ id }) => questions.run(id, confirmOrderingAgain),
  inTheAir,
  asked: new BroadcastChannel('tavrel-asked-orders'),
  onNote: noteOrder,
  wait,
  now: Date.now,
});
