import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { UpdateInfo } from '@/common/bridge/updateApi';
import { keepChecking, useUpdateDialog } from './startCheck';

test('a version that comes while the studio is open is offered within the hour, and once', async () => {
  let offered: Partial<UpdateInfo> = { hasUpdate: false };
  const checkForUpdates = vi.fn(async () => offered as UpdateInfo);
  const members = {
    checkForUpdates,
    getCurrentVersion: async () => '1.0.0',
    readPendingUpdate: async () => null,
  };
  onTestFinished(enterDesktop(members).leave);
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  onTestFinished(keepChecking());
  await expect.poll(() => checkForUpdates.mock.calls.length).toBe(1);

  offered = {
    hasUpdate: true,
    version: '1.1.0',
    mandatory: false,
    upgradeMethods: {} as UpdateInfo['upgradeMethods'],
  };
  await vi.advanceTimersByTimeAsync(3_600_000);
  await expect
    .poll(() => useUpdateDialog.getState())
    .toMatchObject({ isOpen: true, info: { version: '1.1.0' } });
  useUpdateDialog.setState({ isOpen: false });
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(useUpdateDialog.getState().isOpen).toBe(false);
});
