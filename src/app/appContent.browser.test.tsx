/*
 * Runs the home and the account menu in a real browser page. The project lists are written to
 * storage before the render, and the login is set straight in the auth store, so no server takes
 * part. Storage and auth store are shared by the tests, so each is reset around them.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAuthState } from '@/account/authState';
import { useAccountSummary } from '@/account/wallet/balance/accountSummary';
import { settingsKeys } from '@/common/settings';
import { saveTrashedProjects, storeProjectsList } from '@/projects/lists/projectLists';
import type { ProjectActions } from '@/projects/services';
import { AppContent } from './AppContent';
import { AccountMenu } from './home/titleBar/AccountMenu';

// Replaces the module's functions with mocks that return undefined until a test gives them a
// value, as the balance test does.
vi.mock('@/account/wallet/balance/accountSummary');

beforeEach(() => localStorage.clear());

const project = { id: 'p', name: '短片', lastModified: 1, systemId: '' };

/**
 * The id matches the browser owner '7' that the second test stores. The login is undone when the
 * test ends, or the next one would start logged in.
 */
function logIn() {
  useAuthState.setState({ currentUser: { apiId: 7 } as never });
  onTestFinished(() => useAuthState.setState({ currentUser: undefined }));
}

test('the home shows what the saves of a project have changed while it was open', async () => {
  storeProjectsList([{ ...project, nodeCount: 0 }]);
  storeProjectsList([{ ...project, nodeCount: 3 }], false);
  logIn();
  await render(<AppContent actions={{} as ProjectActions} onLogIn={() => {}} />);
  await expect.element(page.getByRole('listitem', { name: '短片' })).toHaveTextContent('3 节点');
});

test('in a browser, what an account has left there shows to nobody before its next login', async () => {
  localStorage.setItem(settingsKeys.browserOwner, '7');
  storeProjectsList([{ ...project, nodeCount: 0 }]);
  saveTrashedProjects([{ ...project, id: 'q', nodeCount: 0, deletedAt: 1 }]);
  await render(<AppContent actions={{} as ProjectActions} onLogIn={() => {}} />);
  const card = page.getByRole('listitem', { name: '短片' });
  const bin = page.getByTitle('回收站（删除的项目可在此找回）');
  // This waits until the page has settled. The line after it reads the page once without waiting,
  // and an empty card list would prove nothing before the home is drawn.
  await expect.element(page.getByText('登录后显示你的项目')).toBeVisible();
  expect([card.elements().length, bin.element().textContent]).toEqual([0, '回收站']);
  // The login comes after the render, so the lists must appear without a new mount: one card, and
  // a count of 1 for the single trashed project.
  logIn();
  await expect.element(card).toBeVisible();
  await expect.element(bin).toHaveTextContent('回收站1');
});

test('the account menu asks for the balance whenever it opens', async () => {
  const reload = vi.fn();
  const summary = { balanceYuan: 1, balanceQuota: 500_000, loading: false, reload };
  vi.mocked(useAccountSummary).mockReturnValue(summary);
  await render(<AccountMenu user={{ apiId: 1, username: '甲' } as never} />);
  expect(reload).not.toHaveBeenCalled();
  await page.getByTitle('用户信息').click();
  expect(reload).toHaveBeenCalledOnce();
});
