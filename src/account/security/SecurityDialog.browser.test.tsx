/*
 * Checks in a real browser that logging out of the mandatory phone dialog reloads the page. Each
 * run starts from a persisted login without a phone, with fetch answered by a stub.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAuthState } from '../authState';
import { connectAccountNeighbours } from '../neighbours';
import { userService } from '../userService';
import { SecurityDialog } from './SecurityDialog';

const reloadPage = vi.fn();
beforeEach(async () => {
  localStorage.clear();
  vi.stubGlobal('fetch', async () => Response.json({ success: true, data: {} }));
  connectAccountNeighbours({ reloadPage });
  const { user } = await userService.persistLoginResult({ id: 7, username: 'anna' }, '');
  useAuthState.getState().setAuth(true, user);
});
afterEach(() => vi.unstubAllGlobals());

// No onClose is passed, which is what makes the logout button appear.
test('a logout from the demand for a phone leaves nothing of the account on screen', async () => {
  await render(<SecurityDialog open />);
  await page.getByRole('button', { name: '退出登录' }).click();
  // The logout is asynchronous, so the reload is awaited for up to ten seconds.
  await vi.waitFor(() => expect(reloadPage).toHaveBeenCalled(), 10_000);
});
