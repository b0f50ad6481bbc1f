import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { removeSettings } from '@/common/belongings';
import { settingsKeys, settingsPrefixes } from '@/common/settings';
import { AccountSwitchFailureScreen } from './AccountSwitchFailureScreen';
import { RootErrorBoundary } from './RootErrorBoundary';

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  globalThis.DesktopBridge = undefined;
  localStorage.clear();
});

function Broken({ error }: { error: unknown }): never {
  throw error;
}

test('a page that can not be drawn gives way to the recovery screen, whoever else fails', async () => {
  const logError = vi.fn(() => {
    throw new Error('no host');
  });
  let pressClose = () => {};
  const confirmClose = vi.fn();
  globalThis.DesktopBridge = {
    logError,
    confirmClose,
    ackCloseConfirm: vi.fn(),
    onShowCloseConfirm(listener) {
      pressClose = listener;
      return () => {};
    },
  };
  const reportIncident = vi.fn();
  await render(
    <RootErrorBoundary reportIncident={reportIncident}>
      <Broken error="only a text" />
    </RootErrorBoundary>,
  );
  await expect.element(page.getByText('应用启动出错')).toBeVisible();
  await expect.element(page.getByText(/^only a text\s+at Broken/)).toBeVisible();
  expect(logError).toHaveBeenCalledWith({
    level: 'error',
    source: 'RootErrorBoundary',
    message: expect.stringMatching(/^only a text\n--- componentStack ---\s+at Broken/),
  });
  expect(reportIncident).toHaveBeenCalledWith('error-boundary', 'only a text');

  vi.spyOn(navigator, 'clipboard', 'get').mockReturnValue(undefined as unknown as Clipboard);
  await page.getByRole('button', { name: '复制错误' }).click();
  await expect.element(page.getByRole('button', { name: '刷新重试' })).toBeEnabled();
  pressClose();
  await expect.poll(() => confirmClose).toHaveBeenCalledOnce();
});

test('clearing the cache spares what the user has made, and unsent reports', () => {
  const kept = [settingsKeys.telemetryOutbox, settingsKeys.chatAssistants, `${settingsPrefixes.project}p1`];
  for (const key of [...kept, settingsKeys.login, settingsKeys.homeView, 'left by an earlier version'])
    localStorage.setItem(key, 'value');
  removeSettings('emptiedCache');
  expect(Object.keys(localStorage).sort()).toEqual([...kept, settingsKeys.settingsWrittenAt].sort());
});

test('an account switch is taken up again once per press, and can be tried again when it fails', async () => {
  let fail = (_: Error) => {};
  const onRetry = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
  await render(<AccountSwitchFailureScreen onRetry={onRetry} onRollback={vi.fn()} />);
  const retry = page.getByRole('button', { name: '重试' });
  await retry.click();
  await expect.element(retry).toBeDisabled();
  await expect.element(page.getByRole('button', { name: '回退到原账号' })).toBeDisabled();
  fail(new Error('still locked'));
  await expect.element(retry).toBeEnabled();
  expect(onRetry).toHaveBeenCalledOnce();
});
