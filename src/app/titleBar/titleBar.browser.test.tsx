import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { DesktopBridge } from '@/common/bridge/api';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { inTheAir } from '@/orders/inTheAir';
import { installProjectCloudSync, projectCloudSync } from '@/projects/cloudSync';
import { TitleBar } from './TitleBar';

const host = {
  platform: 'linux',
  isFrameless: true,
  isWindowMaximized: vi.fn(async () => ({ success: true, isMaximized: false })),
  maximizeWindow: vi.fn(async () => ({ success: true, isMaximized: true })),
  minimizeWindow: vi.fn(async () => ({ success: true })),
  closeWindow: vi.fn(),
  confirmClose: vi.fn(),
  frame: { setBounds: vi.fn() },
} satisfies DesktopBridge;

beforeEach(() => {
  globalThis.DesktopBridge = { ...host };
});
afterEach(() => {
  globalThis.DesktopBridge = undefined;
  vi.clearAllMocks();
});

const button = (name: string) => page.getByRole('button', { name });

test('renames the project only to a new name', async () => {
  const onRename = vi.fn();
  await render(<TitleBar projectName="短片" onRenameProject={onRename} />);
  const type = async (text: string, key: string) => {
    await button('短片').click();
    await page.getByLabelText('项目名称').fill(text);
    await userEvent.keyboard(key);
    await expect.element(button('短片')).toBeVisible();
  };
  await type('  ', '{Enter}');
  await type(' 短片 ', '{Enter}');
  await type('别的', '{Escape}');
  expect(onRename).not.toHaveBeenCalled();
  await type(' 海报 ', '{Enter}');
  expect(onRename.mock.calls).toEqual([['海报']]);
});

test('an open project is asked about before the window closes; without one the sync gets its chance', async () => {
  const { rerender } = await render(<TitleBar projectName="" />);
  await button('关闭').click();
  expect(host.closeWindow).toHaveBeenCalledOnce();
  expect(host.confirmClose).not.toHaveBeenCalled();

  const flush = vi.fn(async () => {
    expect(host.confirmClose).not.toHaveBeenCalled();
    throw new Error('offline');
  });
  const uninstall = installProjectCloudSync({ ...projectCloudSync, flush });
  await rerender(<TitleBar />);
  await button('关闭').click();
  await expect.poll(() => host.confirmClose).toHaveBeenCalledOnce();
  expect(flush).toHaveBeenCalledWith(3000);
  uninstall();
});

test('results that no later page could fetch are asked about before the window closes', async () => {
  inTheAir.add('n');
  await render(
    <>
      <TitleBar />
      <GlobalConfirmHost />
    </>,
  );
  await button('关闭').click();
  await button('继续等待').click();
  await expect.element(button('继续等待')).not.toBeInTheDocument();
  expect(host.confirmClose).not.toHaveBeenCalled();
  await button('关闭').click();
  await button('仍要关闭').click();
  await expect.poll(() => host.confirmClose).toHaveBeenCalledOnce();
  inTheAir.clear();
});

test('the window is maximised by its button and by a double click on the bar, not on the project', async () => {
  await render(<TitleBar projectName="短片" saveStatus="saving" onSaveBadgeClick={vi.fn()} />);
  await button('最大化').click();
  await expect.element(button('还原')).toBeVisible();
  await page.getByText('短片').dblClick();
  expect(host.maximizeWindow).toHaveBeenCalledOnce();
  await page.getByText('Tavrel').dblClick();
  expect(host.maximizeWindow).toHaveBeenCalledTimes(2);
  expect(button('保存中').elements()).toEqual([]);

  // As in the user's own browser. An error there would fail the test.
  globalThis.DesktopBridge = { ...host, maximizeWindow: undefined };
  await page.getByText('Tavrel').dblClick();
});

test('the bar takes the window along, but a double click with an unsteady hand doesn’t', async () => {
  await render(<TitleBar projectName="短片" />);
  const move = (type: string, x: number, y: number) =>
    page
      .getByText('Tavrel')
      .element()
      .dispatchEvent(
        new PointerEvent(type, {
          bubbles: true,
          screenX: window.screenX + x,
          screenY: window.screenY + y,
        }),
      );
  move('pointerdown', 100, 10);
  move('pointermove', 103, 12);
  expect(host.frame.setBounds).not.toHaveBeenCalled();
  move('pointermove', 130, 50);
  move('pointerup', 130, 50);
  move('pointermove', 500, 500);
  const moved = { left: window.screenX + 30, top: window.screenY + 40 };
  expect(host.frame.setBounds.mock.calls).toEqual([[moved]]);
});

test('where the system draws its own buttons, the bar has none', async () => {
  globalThis.DesktopBridge = { ...host, isFrameless: false };
  await render(<TitleBar />);
  await expect.element(page.getByText('Tavrel')).toBeVisible();
  expect(page.getByRole('button').elements()).toEqual([]);
});
