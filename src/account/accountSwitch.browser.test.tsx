import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { credentialNames, settingsKeys } from '@/common/settings';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { LoadingOverlay } from '@/kit/status/LoadingOverlay';
import { connectAccountNeighbours } from './neighbours';
import { startAccount } from './start';
import { userService } from './userService';

afterEach(() => vi.unstubAllGlobals());

test('the question about the earlier account can be answered while the page still loads', async () => {
  localStorage.clear();
  localStorage.setItem(settingsKeys.browserOwner, '7');
  vi.stubGlobal('fetch', async () => Response.json({ data: { user: { apiId: 8 } } }));
  connectAccountNeighbours({
    countAccountData: async () => ({
      projects: 0,
      outbox: 0,
      failedMedia: 0,
      toolboxes: 0,
      // Their database can't be read for a moment: they are no reason to go on unasked.
      songs: Number.NaN,
      conversations: 0,
      speeches: 0,
      avatars: 0,
      others: 0,
    }),
  });
  await render(
    <>
      <LoadingOverlay loading />
      <GlobalConfirmHost />
    </>,
  );
  const adopted = userService.bootstrapWebSession();
  await expect.element(page.getByText('若干 首音乐作品')).toBeVisible();
  await page.getByRole('button', { name: '切回原账号' }).click();
  expect(await adopted).toBe(false);
  expect(localStorage.getItem(settingsKeys.browserOwner)).toBe('7');
});

test('a browser keeps no password, not even one that was stored in it before', async () => {
  localStorage.clear();
  localStorage.setItem(credentialNames.rememberedPassword, 'anna-password');
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 401 }));
  const stop = await startAccount();
  expect(localStorage.getItem(credentialNames.rememberedPassword)).toBeNull();
  stop();
});
