import { createLog } from '@/common/log';
import { timeBootStep } from '@/platform/bootTiming';
import { platformHost } from '@/platform/platformHost';
import { noteMediaPage } from '../collection/mediaGc';
import { useProjectLists } from '../lists/projectLists';
import { startUploadingWaiting } from '../saving/uploadWaiting';
import { projectManager, projectMirror, storedProjects } from '../services';
import { backfillProjectsToDisk } from './backfill';
import { healProjectList } from './heal';

const log = createLog('bootMaintenance');

interface IdleScheduler<Handle> {
  request(run: () => void): Handle;
  cancel(handle: Handle): void;
}

const pageScheduler: IdleScheduler<number> =
  typeof requestIdleCallback === 'undefined'
    ? { request: run => setTimeout(run, 1200) as unknown as number, cancel: handle => clearTimeout(handle) }
    : {
        request: run => requestIdleCallback(run, { timeout: 3000 }),
        cancel: handle => cancelIdleCallback(handle),
      };

interface Options {
  heal(): Promise<void>;
  backfill(): Promise<void>;
  scheduler?: IdleScheduler<number>;
}

/** Runs both jobs once, one after the other, when the page has nothing better to do. */
export function createBootMaintenance({ heal, backfill, scheduler = pageScheduler }: Options) {
  let isStarted = false;
  let isCancelled = false;
  let handle = 0;

  async function run() {
    if (isCancelled) return;
    await heal().catch(error => log.error('heal 失败:', error));
    if (isCancelled) return;
    await backfill().catch(error => log.error('backfill 失败:', error));
  }

  return {
    start(): void {
      if (isStarted) return;
      isStarted = true;
      handle = scheduler.request(() => void run());
    },
    cancel(): void {
      isCancelled = true;
      scheduler.cancel(handle);
    },
  };
}

const healPause = 30_000;
const healEvery = 60_000;
/** How often a page shows that it lives: files that it writes are spared for 10 minutes after its last sign. */
const notePause = 5 * 60_000;

const backfill = (options?: { isNewRoot: boolean }) =>
  backfillProjectsToDisk({ manager: projectManager, stored: storedProjects, mirror: projectMirror }, options);

const heal = ({ isFirst } = { isFirst: true }) => healProjectList(storedProjects, isFirst);

/** For a storage root that was just chosen, and may hold projects of its own. False when some have no file there yet. */
export async function copyProjectsToNewRoot(): Promise<boolean> {
  const isWhole = await backfill({ isNewRoot: true });
  await heal();
  return isWhole;
}

/** Browser edition: asks for the account's list again, which couldn't be read. */
export function readListAgain(): Promise<void> {
  useProjectLists.setState({ reading: 'waiting' });
  return heal({ isFirst: false });
}

/** Keeps the list of projects and their copies on the disk whole, in the background. Answers how to stop. */
export function startMaintenance(): () => void {
  let healedAt = Date.now();
  const maintenance = createBootMaintenance({
    heal: () => timeBootStep('boot-heal', () => heal()),
    backfill: () => timeBootStep('boot-backfill', () => backfill().then(noteMediaPage)),
  });
  maintenance.start();
  const noting = setInterval(noteMediaPage, notePause);

  /** The account's other devices may have changed the list, or another computer the storage folder. */
  function healAgain() {
    if (document.hidden || Date.now() - healedAt < healPause) return;
    healedAt = Date.now();
    void heal({ isFirst: false });
  }
  const isWeb = platformHost.kind === 'web';
  const retry = () => void (useProjectLists.getState().reading === 'failed' && readListAgain());
  document.addEventListener('visibilitychange', healAgain);
  const healing = setInterval(healAgain, healEvery);
  if (isWeb) {
    window.addEventListener('online', retry);
    // Beside the window in which the user has just synced a project, the page was visible all the time.
    window.addEventListener('focus', healAgain);
  }
  const stopUploading = isWeb ? startUploadingWaiting() : undefined;
  return () => {
    maintenance.cancel();
    clearInterval(noting);
    clearInterval(healing);
    stopUploading?.();
    window.removeEventListener('online', retry);
    window.removeEventListener('focus', healAgain);
    document.removeEventListener('visibilitychange', healAgain);
  };
}
