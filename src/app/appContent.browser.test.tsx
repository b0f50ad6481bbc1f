import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAccountSummary } from '@/account/wallet/balance/accountSummary';
import { storeProjectsList } from '@/projects/lists/projectLists';
import type { ProjectActions } from '@/projects/services';
import { AppContent } from './AppContent';
import { AccountMenu } from './home/titleBar/AccountMenu';

vi.mock('@/account/wallet/balance/accountSummary');

beforeEach(() => localStorage.clear());

const project = { id: 'p', name: '短片', lastModified: 1, systemId: '' };

test('the home shows what the saves of a project have changed while it was open', async () => {
  storeProjectsList([{ ...project, nodeCount: 0 }]);
  storeProjectsList([{ ...project, nodeCount: 3 }], false);
  await render(<AppContent actions={{} as ProjectActions} onLogIn={() => {}} />);
  await expect.element(page.getByRole('listitem', { name: '短片' })).toHaveTextContent('3 节点');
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
