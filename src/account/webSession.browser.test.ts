/*
 * Drives logins, logouts and the session bootstrap through userService, with fetch, the account's
 * neighbours and the dialog answers replaced, and checks what is asked, wiped and kept. Each test
 * starts with an empty localStorage and fresh mock answers. The account that webSession remembers
 * for the tab outlives a test, though, so the test of a tab without a login has to run first.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import type { ConfirmOptions } from '@/kit/dialogs/events';
import { type AccountDataCounts, type AccountNeighbours, connectAccountNeighbours } from './neighbours';
import { userService } from './userService';
import { hasLostSession, showsOtherAccount } from './webSession';

const anna = { id: 7, username: 'anna' };
const bob = { id: 8, username: 'bob' };
const nothing = {
  projects: 0,
  outbox: 0,
  failedMedia: 0,
  toolboxes: 0,
  songs: 0,
  conversations: 0,
  speeches: 0,
  avatars: 0,
  others: 0,
};

const site = vi.fn<(path: string) => Promise<Response>>();
const asked: ConfirmOptions[] = [];
/**
 * The answer to every dialog. beforeEach leaves it alone, so a test that expects a question sets
 * it first.
 */
let choice: 'confirm' | 'cancel';
let stopAnswering: () => void;
const neighbours = {
  countAccountData: vi.fn<AccountNeighbours['countAccountData']>(),
  wipeAccountData: vi.fn<AccountNeighbours['wipeAccountData']>(),
  countPendingUploads: vi.fn<AccountNeighbours['countPendingUploads']>(),
  countUnsyncedProjects: vi.fn<AccountNeighbours['countUnsyncedProjects']>(),
  namesInConflict: vi.fn<AccountNeighbours['namesInConflict']>(),
  reloadPage: vi.fn(),
};

beforeEach(() => {
  localStorage.clear();
  asked.length = 0;
  vi.stubGlobal('fetch', (path: string) => site(path));
  // Builds a new Response for each call, since a body can be read only once.
  site.mockImplementation(async () => new Response('{}'));
  neighbours.countAccountData.mockResolvedValue(nothing);
  neighbours.wipeAccountData.mockResolvedValue();
  neighbours.countPendingUploads.mockResolvedValue(0);
  neighbours.countUnsyncedProjects.mockReturnValue(0);
  neighbours.namesInConflict.mockReturnValue([]);
  connectAccountNeighbours(neighbours);
  stopAnswering = answerQuestions(({ options, settle }) => {
    asked.push(options);
    settle(choice);
  });
});
afterEach(() => {
  stopAnswering();
  vi.unstubAllGlobals();
  vi.resetAllMocks();
  vi.useRealTimers();
});

test('a tab that nobody has logged in to is not the owner’s, whatever it tries to save', () => {
  // The browser has an owner, but both answers also need an account that this tab has shown.
  localStorage.setItem(settingsKeys.browserOwner, '7');
  expect([showsOtherAccount(), hasLostSession()]).toEqual([false, false]);
});

test('the first account takes the browser; its secrets never reach the page', async () => {
  expect(await userService.loginWithUserData({ ...anna, access_token: 'secret' }, 'web')).toMatchObject({
    success: true,
    user: { apiId: 7 },
  });
  expect(localStorage.getItem(settingsKeys.browserOwner)).toBe('7');
  // writeWebLogin saves serverManagedMarker in place of the token.
  expect(JSON.stringify(localStorage)).not.toContain('secret');
  expect(asked).toEqual([]);
});

test('another account has to leave what the first one would lose', async () => {
  localStorage.setItem(settingsKeys.browserOwner, '7');
  neighbours.countAccountData.mockResolvedValue({ ...nothing, toolboxes: 1 });
  // Keeping the old data ends bob's session and leaves the owner at 7, so the second login below
  // meets the same question.
  choice = 'cancel';
  expect(await userService.loginWithUserData(bob, 'web')).toMatchObject({ success: false });
  expect(asked[0]?.message).toBe('这台浏览器上还有上一个账号的 1 个工具箱，换成新账号会把它们清掉。');
  expect(site).toHaveBeenCalledWith('/api/session/logout');
  expect(neighbours.wipeAccountData).not.toHaveBeenCalled();
  expect(userService.isAuthenticated()).toBe(false);

  choice = 'confirm';
  // Not awaited: when the page is to reload, storeWebLogin has no user to give. The owner is
  // written before reloadPage is called, so that call is the sign to wait for.
  void userService.loginWithUserData(bob, 'web');
  await vi.waitFor(() => expect(neighbours.reloadPage).toHaveBeenCalled(), 10_000);
  expect(neighbours.wipeAccountData).toHaveBeenCalledWith({ switching: true });
  expect(localStorage.getItem(settingsKeys.browserOwner)).toBe('8');
});

test('a logout that the server refuses or the user takes back keeps the login and the data', async () => {
  await userService.loginWithUserData(anna, 'web');
  site.mockImplementation(async () => new Response('{}', { status: 500 }));
  expect(await userService.logout()).toEqual({
    success: false,
    message: '退出登录未完成，请检查网络后重试',
  });

  vi.useFakeTimers();
  neighbours.countPendingUploads.mockResolvedValue(2);
  choice = 'cancel';
  const logout = userService.logout();
  // The question comes only after a wait for the uploads, which 16 seconds of fake time outlast.
  await vi.advanceTimersByTimeAsync(16_000);
  expect(await logout).toEqual({ success: false, message: '已取消退出登录' });
  expect(asked[0]?.title).toBe('素材还没上传完');
  expect(neighbours.wipeAccountData).not.toHaveBeenCalled();
  expect(userService.isAuthenticated()).toBe(true);
});

test('before a logout nobody waits for a conflict; for the rest, the sign stays as long as the wait', async () => {
  await userService.loginWithUserData(anna, 'web');
  const told: string[] = [];
  onTestFinished(onWindowEvent('global-toast', ({ message }) => void told.push(message)));
  // The next logout is awaited without moving this clock, so it would hang if it waited for the
  // conflict.
  vi.useFakeTimers();
  choice = 'cancel';
  // One unsynced project less one in conflict leaves 0 to wait for.
  neighbours.countUnsyncedProjects.mockReturnValue(1);
  neighbours.namesInConflict.mockReturnValue(['雨夜']);
  await userService.logout();
  expect(told).toEqual([]);
  expect(asked[0]?.message).toMatch(
    /仍要退出？想先同步完，请点「取消」并打开「雨夜」处理冲突，稍后再退出。$/,
  );

  // Now 2 - 1 = 1 project can still sync, and the toast counts only that one.
  neighbours.countUnsyncedProjects.mockReturnValue(2);
  const logout = userService.logout();
  await vi.advanceTimersByTimeAsync(14_000);
  // Emptied late in the wait, so only a toast shown again in its last stretch can pass.
  told.length = 0;
  await vi.advanceTimersByTimeAsync(2000);
  await logout;
  expect(told).toContain('正在同步 1 个项目，请稍候…');
  expect(asked[1]?.message).toContain('打开「雨夜」处理冲突、检查网络，');
});

// The counts belong to two logouts in a row; without asks the second one may ask nothing. Speeches
// going from 2 to 3 ask again and name all 3, while 2 to 1 stays silent. NaN is not 0 but is
// falsy, so it is worded as 若干. An outbox result is named again even when its count stays at 1.
test.each<[what: string, before: Partial<AccountDataCounts>, now: Partial<AccountDataCounts>, asks?: RegExp]>(
  [
    ['nothing', {}, {}],
    [
      'speeches and talks',
      {},
      { speeches: 2, conversations: 1 },
      /^2 条配音、1 个 AI 对话只存在这台浏览器.*仍要退出？$/,
    ],
    ['what was named at the last logout', { speeches: 2 }, { speeches: 2 }],
    ['more than was named', { speeches: 2, songs: 1 }, { speeches: 3 }, /^3 条配音/],
    ['as much as was deleted since', { speeches: 2 }, { speeches: 1 }],
    ['what could not be counted', {}, { speeches: Number.NaN }, /^若干 条配音/],
    ['results that no project has', { outbox: 1 }, { outbox: 1 }, /^1 个生成结果/],
  ],
)('before a logout one question names %s', async (_, before, now, asks) => {
  choice = 'confirm';
  for (const counts of [before, now]) {
    // Drops the first logout's question, so the comparison below sees the second one's alone.
    asked.length = 0;
    await userService.loginWithUserData(anna, 'web');
    neighbours.countAccountData.mockResolvedValue({ ...nothing, ...counts });
    expect(await userService.logout()).toMatchObject({ success: true });
  }
  expect(asked.map(({ message }) => message)).toEqual(asks ? [expect.stringMatching(asks)] : []);
});

test('an ended server session counts as logged out, and the local data goes', async () => {
  await userService.loginWithUserData(anna, 'web');
  site.mockImplementation(async () => new Response('{}', { status: 401 }));
  expect(await userService.logout()).toMatchObject({ success: true });
  expect(neighbours.wipeAccountData).toHaveBeenCalled();
  expect(userService.isAuthenticated()).toBe(false);
});

test("the page adopts the session of the browser's cookies, or clears a login without one", async () => {
  // The id has to be 7: earlier tests made this tab anna's, and reloadForOtherAccount would refuse
  // another. adoptSession drops the null email before it writes the login.
  const user = { apiId: 7, username: 'anna', email: null };
  site.mockImplementation(async () => Response.json({ data: { user } }));
  expect(await userService.bootstrapWebSession()).toBe(true);
  expect(userService.getCurrentUser()).toMatchObject({ apiId: 7, username: 'anna', email: '' });

  site.mockImplementation(async () => new Response('{}', { status: 401 }));
  expect(await userService.bootstrapWebSession()).toBe(false);
  expect(userService.isAuthenticated()).toBe(false);
});
