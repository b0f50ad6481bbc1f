import { withTimeout } from '@/common/async';
import { listen } from '@/common/listen';
import { createLog } from '@/common/log';
import { drafts } from '@/kit/drafts';
import { flushProjects } from '@/projects/flushing';
import { writePending } from '@/projects/leaving/pendingWrites';
import { conversationManager } from '@/storage/services';

const log = createLog('AppContent');

/** Writes everything that waits for its turn. A store that doesn't answer must not keep the window open for ever. */
export async function flushPendingWrites(timeoutMs = 5000): Promise<void> {
  drafts.storeNow();
  // A browser that is told to quit gives its pages no `pagehide`.
  const reports = import('../monitoring/parkReports').then(({ parkReports }) => parkReports());
  const writes = Promise.all([
    conversationManager.flushConversations(),
    flushProjects(),
    writePending(),
    reports.catch(() => {}),
  ]);
  await withTimeout(writes, timeoutMs, 'timeout').catch(error => log.error('关闭前写入未完成:', error));
}

/** Writes when the user turns away from the page, since it may be closed without asking. */
export function flushOnBlur(): () => void {
  return listen(window, ['blur', 'pagehide'], () => {
    void conversationManager.flushConversations();
    void writePending();
  });
}
