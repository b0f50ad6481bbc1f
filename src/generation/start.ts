import { useApiConfigStore } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { together } from '@/common/together';
import { orderBook } from '@/orders/services';
import type { NodeWorkKind } from '@/projects/nodeWork';
import { nodeWork } from '@/projects/services';
import { startCanvasCommands } from './commands/listen';
import './events';
import { startGroupRunner } from './groupRun/groupRunner';
import './launch/events';
import { connectProjectNeighbours } from '@/projects/neighbours';
import { fileStorageService } from '@/storage/fileStorage';
import { connectGenerationNeighbours } from './neighbours';
import { startPriceSync } from './prices/table/priceTableStore';
import { fetchedMedia, unawaitedRun } from './results/nodeFiles';
import { startReportRetries } from './results/reports';
import { runKind } from './runner/runNodes';
import { settleStaleTaskTelemetry } from './runner/staleTelemetry';
import { watchdogIntervalMs } from './runner/watchdog';
import { runtime } from './services';

/** Runs that nobody is at any more, in no window: their page has ended, or their account has come back. */
const leftRuns: NodeWorkKind<never> = {
  name: runKind,
  merge: () => undefined,
  settle(_data, { nodeId, isRunning }) {
    if (!isRunning()) runtime.resumeLeftNode(nodeId);
    return undefined;
  },
};

/**
 * Looks after the nodes that wait for a result, in whichever project is opened, and keeps the prices fresh. Answers how
 * to stop.
 */
export function startGeneration(): () => void {
  const controller = new AbortController();
  const { shownFile } = runtime;
  const watchdog = setInterval(runtime.watchLoadingNodes, watchdogIntervalMs);
  const stop = together(
    nodeWork.registerNodeWork(fetchedMedia),
    nodeWork.registerNodeWork(leftRuns),
    orderBook.registerKinds({
      [shownFile.name]: async () => shownFile,
      ...(fileStorageService.isFileSystemAvailable() && { [unawaitedRun.name]: async () => unawaitedRun }),
    }),
    () => controller.abort(),
    () => clearInterval(watchdog),
    startPriceSync(),
    startReportRetries(),
    connectProjectNeighbours({ settleStaleTaskTelemetry }),
    connectGenerationNeighbours({ refreshCreditsSilently: announceBalanceChange }),
    // Runs on a key of the user's own wait for that.
    useApiConfigStore.subscribe(nodeWork.lookAgain),
    startGroupRunner(),
    startCanvasCommands(),
  );
  // Links expire, whether their project is open or not.
  void orderBook.collectLeft(controller.signal, ({ isShown }) => isShown).catch(() => {});
  return stop;
}
