/*
 * Runs the workspace in a browser over a fake desktop host. Two tests close a view or a panel
 * while the host is still working and check that the next one takes over; for that they hold back
 * the host's answer and release it at a chosen moment. The others check that a refused restart
 * shows its reason and that one click opens one link.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { openOutsideLink } from '../page/requests';
import { QelWorkspace } from './QelWorkspace';

/** The workspace over a host that has these members. */
async function openWorkspace(members: object) {
  const state = { phase: 'stopped', runtimeInstalled: true, devUi: true };
  // The test's members are spread last, so they replace the defaults, `getState` included.
  const qel = { getState: async () => state, getPluginBusy: async () => false, ...members };
  // Takes the fake host away after the test, so the next one starts without it.
  onTestFinished(enterDesktop({ qel } as never).leave);
  const act = () => {};
  // A function, so that a test can mount a second view over the same host.
  const show = () =>
    render(
      <>
        <QelWorkspace isOpen isFullscreen={false} onFullscreen={act} onBack={act} onSidebarOpenChange={act} />
        <GlobalToastHost />
      </>,
    );
  return { view: await show(), show };
}
/** The host's answer to a request, which comes when the test says so. */
function lateAnswer() {
  // The executor of a Promise runs synchronously, so `give` is already the real resolver when this
  // returns.
  let give: (answer: object) => void = () => {};
  const answer = new Promise<object>(resolve => {
    give = resolve;
  });
  return { answer, give };
}
/**
 * Without `exact`, '插件' would also match longer names such as '关闭插件管理'.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

test('a view that has closed starts nothing; the next one goes on with what it had begun', async () => {
  const installation = lateAnswer();
  const start = vi.fn(async () => ({ phase: 'failed', error: '启动超时' }));
  const { view, show } = await openWorkspace({
    // With no runtime installed, opening the view starts nothing by itself, so a counted start can
    // only follow from the installation.
    getState: async () => ({ phase: 'stopped', runtimeInstalled: false }),
    installRuntime: () => installation.answer,
    start,
  });
  await press('开始下载');
  // The first view is gone before the installation answers; the start must come from the second
  // one.
  await view.unmount();
  await show();
  installation.give({ ok: true });
  await vi.waitFor(() => expect(start).toHaveBeenCalled(), 10_000);
  // The wait above proves at least one start; this proves that the closed view didn't add another.
  expect(start).toHaveBeenCalledOnce();
});

test('the plugin panel tells how an operation went that it had been closed over', async () => {
  const operation = lateAnswer();
  await openWorkspace({ installPlugin: () => operation.answer, listPlugins: async () => ({}) });
  await press('插件');
  await page.getByLabelText('插件的 npm 包名').fill('left-pad');
  await press('安装');
  await press('关闭插件管理');
  await press('插件');
  // The cancel button shows that the reopened panel knows of the operation still running.
  await expect.element(page.getByRole('button', { name: '取消' })).toBeVisible();
  operation.give({ kind: 'not-a-plugin', name: 'left-pad' });
  await expect.element(page.getByText(/^left-pad 装上了/)).toBeVisible();
  await expect.element(page.getByRole('button', { name: '安装', exact: true })).toBeVisible();
});

test('a restart that the host refuses says why', async () => {
  const restart = () => Promise.reject(new Error('Error: 缺少 API Key'));
  await openWorkspace({
    getState: async () => ({ phase: 'failed', error: '启动超时', runtimeInstalled: true }),
    restart,
  });
  await press('重试');
  await expect.element(page.getByText('缺少 API Key')).toBeVisible();
});

test('a click in the agent’s page opens one link', async () => {
  const openExternal = vi.fn(async () => ({ success: true }));
  onTestFinished(enterDesktop({ openExternal }).leave);
  await render(<iframe title="agent" srcDoc="<button>x</button>" />);
  const frame = page.getByTitle('agent');
  const open = () => openOutsideLink('https://example.test/', frame.element());
  const button = page.frameLocator(frame).getByRole('button');
  // Tried again until the frame has loaded its document. Before that there is no button, so no
  // listener is added; the first try that finds one adds it and passes, so it is added once.
  await vi.waitFor(() => {
    const { contentDocument } = frame.element() as HTMLIFrameElement;
    // Asks for the link twice in one click; the host may hear of it only once.
    contentDocument?.querySelector('button')?.addEventListener('click', () => [open(), open()]);
    expect(contentDocument?.querySelector('button')).toBeTruthy();
  }, 10_000);
  await button.click();
  await vi.waitFor(() => expect(openExternal).toHaveBeenCalledOnce(), 10_000);
});
