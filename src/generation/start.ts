import { useApiConfigStore } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { peekCanvasReadonly, subscribeToReadonly } from '@/canvas/model/readonlyState';
import { onWindowEvent } from '@/common/windowEvents';
import { useOpenProject } from '@/projects/open/openProject';
import { nodeWork } from '@/projects/services';
import { startCanvasCommands } from './commands/listen';
import './events';
import { startGroupRunner } from './groupRun/groupRunner';
import './launch/events';
import { connectProjectNeighbours } from '@/projects/neighbours';
import { regenerate } from './launch/regenerate/regenerate';
import { connectGenerationNeighbours } from './neighbours';
import { startPriceSync } from './prices/table/priceTableStore';
import { startReportRetries } from './results/reports';
import { fetchedMedia } from './results/unstoredMedia';
import { settleStaleTaskTelemetry } from './runner/staleTelemetry';
import { watchdogIntervalMs } from './runner/watchdog';
import { runtime } from './services';

/**
 * Looks after the nodes that wait for a result, in whichever project is opened, and keeps the prices fresh. Answers how
 * to stop.
 */
export function startGeneration(): () => void {
  // What has come while the project was closed needs nobody to ask for it.
  const resume = () => void nodeWork.whenDelivered().then(runtime.resumeOpenProject);
  const watchdog = setInterval(runtime.watchLoadingNodes, watchdogIntervalMs);
  const stops = [
    nodeWork.registerNodeWork(fetchedMedia),
    () => clearInterval(watchdog),
    useOpenProject.subscribe((now, before) => {
      if (now.baseline !== before.baseline) resume();
    }),
    startPriceSync(),
    startReportRetries(),
    connectProjectNeighbours({ settleStaleTaskTelemetry }),
    connectGenerationNeighbours({ refreshCreditsSilently: announceBalanceChange }),
    subscribeToReadonly(resume),
    useApiConfigStore.subscribe(resume),
    startGroupRunner(),
    startCanvasCommands(),
    onWindowEvent('orvex_regenerate', regenerate),
    onWindowEvent('orvex_reconnect_task', ({ nodeId }) => {
      if (nodeId && !peekCanvasReadonly()) runtime.reconnectTask(nodeId);
    }),
  ];
  resume();
  return () => {
    for (const stop of stops) stop();
  };
}
