import { expect, onTestFinished, test } from 'vitest';
import { getWebMediaContext } from '@/platform/web/context';
import { startUnloadGuard } from './unloadGuard';

test('leaving a saved canvas asks while an upload is pending', async () => {
  const { store, queue } = await getWebMediaContext();
  queue.stop();
  await store.putBlob('a', new Blob(['x']), 'image/png');
  await queue.enqueue({ hash: 'a', ext: 'png', mime: 'image/png', size: 1 });
  const stop = startUnloadGuard({
    document: { nodes: [] },
    autosave: { hasUnsavedChanges: () => false },
    currentProjectId: () => 'p',
    save: async () => {},
  });
  onTestFinished(async () => {
    stop();
    await store.clearUploadQueue();
  });
  const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  await expect.poll(asks, { timeout: 10_000 }).toBe(true);
});
