import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAuthState } from '@/account/authState';
import type { AccountUser } from '@/account/records';
import { installCanvas } from '@/canvas/model/openHistory';
import type { ShareLinkCopy } from '@/common/bridge/comicApi';
import { settingsKeys, writeSetting } from '@/common/settings';
import { drafts } from '@/kit/drafts';
import { ComicWorkbenchContext } from '../../editor/comicState';
import { createComicProject } from '../../project/comicProject';
import { RewritePanel } from './RewritePanel';

test('what was pasted for one comic is still there after a visit to another, for its account', async () => {
  let answer = (_: ShareLinkCopy) => {};
  const { leave: leaveDesktop } = enterDesktop({
    comicExtractVideoCopy: () => new Promise(resolve => (answer = resolve)),
  });
  onTestFinished(leaveDesktop);
  const data = { nodeKind: 'comic', comic: createComicProject() } as const;
  installCanvas({ nodes: [node('a', data), node('b', data)] });
  const link = page.getByLabelText(/^提取公开短视频文案/);
  async function visit(nodeId: string) {
    const { unmount } = await render(
      <ComicWorkbenchContext value={{ nodeId, step: 'setup', goTo: () => {} }}>
        <RewritePanel />
      </ComicWorkbenchContext>,
    );
    await page.getByText('AI改文').click();
    return unmount;
  }
  const leave = await visit('a');
  await link.fill('https://example.test/1');
  await page.getByRole('button', { name: '提取', exact: true }).click();
  await leave();
  const leaveOther = await visit('b');
  await expect.element(link).toHaveValue('');
  answer({ ok: true, platform: '抖音', source: 'web', title: '', text: '说过的话' });
  await vi.waitFor(() => expect(drafts.read(`comic-copy/undefined/a`, { copy: '' }).copy).toBe('说过的话'));
  await leaveOther();
  const leaveAgain = await visit('a');
  await expect.element(link).toHaveValue('https://example.test/1');
  await expect.element(page.getByLabelText('提取到的文案')).toHaveValue('说过的话');
  function logIn(apiId: number) {
    writeSetting(settingsKeys.accountId, String(apiId));
    useAuthState.setState({ currentUser: { apiId } as AccountUser });
  }
  logIn(1);
  await link.fill('https://example.test/2');
  await page.getByRole('button', { name: '提取', exact: true }).click();
  await leaveAgain();
  logIn(2);
  await visit('a');
  await expect.element(link).toHaveValue('');
  answer({ ok: true, platform: '抖音', source: 'web', title: '', text: '第一个账号的话' });
  await new Promise(done => setTimeout(done, 50));
  const copyNow = () => drafts.read('comic-copy/undefined/a', { copy: '' }).copy;
  expect(copyNow()).toBe('');
  logIn(1);
  expect(copyNow()).toBe('第一个账号的话');
});
