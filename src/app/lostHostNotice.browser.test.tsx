import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { LostHostNotice } from './LostHostNotice';

/** The page has shown what it was told of before: looked for at once, nothing would ever be there. */
const drawn = () => new Promise(resolve => requestAnimationFrame(() => requestAnimationFrame(resolve)));

test('only a host that stays away is told of, until it is back', async () => {
  await render(<LostHostNotice />);
  const notice = page.getByText('Tavrel 主程序已停止运行');
  const connect = (isConnected: boolean) => sendWindowEvent('orvex_host_connection', { isConnected });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());

  connect(false);
  vi.advanceTimersByTime(1000);
  connect(true);
  vi.advanceTimersByTime(5000);
  await drawn();
  expect(notice.query()).toBeNull();

  // Each failed attempt to reconnect says so again.
  connect(false);
  vi.advanceTimersByTime(2000);
  connect(false);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  await expect.element(notice).toBeVisible();
  connect(true);
  await expect.element(notice).not.toBeInTheDocument();
});
