import { createLog } from '@/common/log';
import { workbenchEntries } from './entries';

const log = createLog('AppContent');
const waiting = new Set(workbenchEntries);

/** Starts what the workbenches do for as long as the page lives. A second call does nothing. */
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
