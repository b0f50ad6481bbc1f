import { createLog } from '@/common/log';
import { startOrders } from '@/orders/start';
import { workbenchEntries } from './entries';
import type { WorkbenchEntry } from './frame/records';

const log = createLog('AppContent');
const waiting = new Set<Pick<WorkbenchEntry, 'startPage'>>([
  { startPage: () => void startOrders() },
  ...workbenchEntries,
]);

/** Starts the workbenches' work that lasts as long as the page. A second call does nothing. */
export function startPages(): void {
  for (const entry of waiting) {
    waiting.delete(entry);
    try {
      entry.startPage?.();
    } catch (error) {
      log.error('工作台启动失败', error);
    }
  }
}
