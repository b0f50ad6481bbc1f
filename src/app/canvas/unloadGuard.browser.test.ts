/*
 * Checks when the unload guard makes the browser ask before the page is left: for unsaved changes,
 * for a workbench that holds unsaved work and for a pending upload. Losing the window's focus only
 * saves.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { getWebMediaContext } from '@/platform/web/context';
import { addLeaveGuard } from '@/projects/leaving/leaveGuards';
import { startUnloadGuard } from './unloadGuard';

/**
 * Nothing here gives a reason to ask, so each test adds just the one it is about.
 */
const savedCanvas = {
  document: { nodes: [] },
  autosave: { hasUnsavedChanges: () => false, saveNow: async () => true },
  currentProjectId: () => 'p',
};
/**
 * dispatchEvent returns false once a listener has called preventDefault, so true means that the
 * guard would ask.
 */
const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('leaving a saved canvas asks while a workbench holds what is stored nowhere', () => {
  onTestFinished(startUnloadGuard(savedCanvas));
  let holdsUnsaved = false;
  onTestFinished(
    addLeaveGuard({ save: async () => {}, leave: async () => true, holdsUnsaved: () => holdsUnsaved }),
  );
  expect(asks()).toBe(false);
  holdsUnsaved = true;
  expect(asks()).toBe(true);
});

test('who turns away from the page finds his last words saved, and is only asked when he leaves', () => {
  const saveNow = vi.fn(async () => true);
  onTestFinished(startUnloadGuard({ ...savedCanvas, autosave: { hasUnsavedChanges: () => true, saveNow } }));
  window.dispatchEvent(new Event('blur'));
  expect(saveNow).toHaveBeenCalledOnce();
  expect(asks()).toBe(true);
});

test('leaving a saved canvas asks while an upload is pending', async () => {
  const { store, queue } = await getWebMediaContext();
  // With the queue stopped, the upload added below stays pending.
  queue.stop();
  await store.putBlob('a', new Blob(['x']), 'image/png');
  await queue.enqueue({ hash: 'a', ext: 'png', mime: 'image/png', size: 1 });
  const stop = startUnloadGuard(savedCanvas);
  onTestFinished(async () => {
    stop();
    await store.clearUploadQueue();
  });
  // Each poll sends a new beforeunload, until the guard knows of the upload.
  await expect.poll(asks, { timeout: 10_000 }).toBe(true);
});
