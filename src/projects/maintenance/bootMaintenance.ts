import { createLog } from '@/common/log';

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
