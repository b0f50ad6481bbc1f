/*
 * Drives the close guard in a browser, with a faked desktop bridge for closing and key events for
 * reloading. The bridge hands the guard's listener to the test, which calls it as the host would,
 * so the guard must be rendered before `close()` has an effect. The confirm host is rendered too,
 * since the questions appear in it.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { drafts } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { platformHost } from '@/platform/platformHost';
import { useOpenProject } from '@/projects/open/openProject';
import { CloseGuard } from './CloseGuard';

test('who closes the window over a text that nothing keeps is asked once, also in a project', async () => {
  let close = () => {};
  const confirmClose = vi.fn();
  enterDesktop({
    confirmClose,
    ackCloseConfirm: () => {},
    onShowCloseConfirm(listener) {
      close = listener;
      return () => {};
    },
  });
  // With a project open the guard would show its own dialog first. The unsaved text makes it skip
  // that and go straight to the question about the text.
  useOpenProject.setState({ project: { id: 'p', name: 'p' } as never });
  await render(<GlobalConfirmHost />);
  await render(<CloseGuard />);
  await render(
    <Modal open onClose={() => {}} title="feedback">
      <textarea aria-label="note" />
    </Modal>,
  );
  await userEvent.type(page.getByLabelText('note'), 'It broke');
  close();
  // The title contains the same word as the button, so the last match is taken.
  await page.getByRole('dialog', { name: '放弃未保存的内容？' }).getByText('放弃').last().click();
  // The pending writes alone may take five seconds before they are given up, longer than `waitFor`
  // waits by default.
  await vi.waitFor(() => expect(confirmClose).toHaveBeenCalledOnce(), 10_000);
});

test('who closes the studio while films are uploaded reads how many, and can wait for them', async () => {
  let close = () => {};
  const [confirmClose, cancelClose] = [vi.fn(), vi.fn()];
  enterDesktop({
    confirmClose,
    cancelClose,
    ackCloseConfirm: () => {},
    onShowCloseConfirm(listener) {
      close = listener;
      return () => {};
    },
  });
  useOpenProject.setState({ project: { id: 'p', name: 'p' } as never });
  vi.spyOn(platformHost.cloudMedia, 'pendingCount').mockResolvedValue(3);
  await render(<GlobalConfirmHost />);
  await render(<CloseGuard />);
  // Waiting keeps the window and leads to `cancelClose`; closing anyway leads to `confirmClose`.
  // So the two rounds end in one call of each.
  for (const answer of ['继续等待', '仍要关闭']) {
    close();
    await page.getByRole('button', { name: '保存并关闭' }).click();
    await expect.element(page.getByText(/还有 3 个素材没有上传完/)).toBeVisible();
    await page.getByRole('button', { name: answer }).click();
    // The question has to be gone before the next round, or the old one could pass for the new
    // one.
    await expect.element(page.getByText(/还有 3 个素材/)).not.toBeInTheDocument();
  }
  await vi.waitFor(() => expect(confirmClose).toHaveBeenCalledOnce());
  expect(cancelClose).toHaveBeenCalledOnce();
});

test('a reload asks what becomes of a text that nothing keeps', async () => {
  await render(<GlobalConfirmHost />);
  await render(<CloseGuard />);
  await render(
    <Modal open onClose={() => {}} title="feedback">
      <textarea aria-label="note" />
    </Modal>,
  );
  await userEvent.type(page.getByLabelText('note'), 'It broke');
  const press = new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true });
  page.getByLabelText('note').element().dispatchEvent(press);
  // Dispatching is synchronous, and the guard prevents the default before it asks anything, so the
  // outcome can be read at once.
  expect(press.defaultPrevented).toBe(true);
  await page.getByRole('dialog', { name: '放弃未保存的内容？' }).getByText('继续编辑').click();
  await expect.element(page.getByLabelText('note')).toHaveValue('It broke');
});

test('a reload asks about a draft that the settings have no room for', async () => {
  drafts.write('drawing', '-'.repeat(300_000));
  // A draft left behind would raise the same question in later tests.
  onTestFinished(() => drafts.remove('drawing'));
  await render(<GlobalConfirmHost />);
  await render(<CloseGuard />);
  // Sent to the body instead of a field, the key reaches the guard through its listener for keys
  // outside fields.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true }));
  await page.getByRole('dialog', { name: '草稿还没有保存' }).getByText('继续编辑').click();
});
