import { withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import type { OpenPages } from './server/bridgeSocket';

const log = createLog('shell');

/** A system that shuts down waits only a few seconds before it kills. */
const patienceMs = 3000;

/** Answers the way to have every open page save. It settles when they have, or when the time is up. */
export function registerLastSave(channels: ChannelRegistry, pages: OpenPages): () => Promise<void> {
  const waiting = new Map<string, () => void>();
  channels.handleFrom('ackSaveRequest', page => waiting.get(page.id)?.());
  return async () => {
    const saves = pages.all().map(
      page =>
        new Promise<void>(resolve => {
          waiting.set(page.id, resolve);
          page.push('onSaveRequest');
        }),
    );
    await withTimeout(Promise.all(saves), patienceMs, 'a page did not save in time').catch(log.warn);
  };
}
