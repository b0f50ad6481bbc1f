/*
 * Checks the loader without React, by calling its functions and reading its store. The sources are
 * mocks whose answers are ordered or held back by hand, which makes races repeatable. The cases
 * cover overtaken requests, the one-time prefetch, and the difference between a failed load and a
 * failed refresh.
 */
import { expect, test, vi } from 'vitest';
import type { MktWorkDetail } from '../../records';
import type { MktGatedContent } from '../../requests/content';
import { createWorkLoader } from './workLoader';

const detail = (change: Partial<MktWorkDetail> = {}) =>
  ({ id: 'w1', title: '旧', can_access_full: false, ...change }) as MktWorkDetail;
const content = { promptText: '猫' } as MktGatedContent;

test('a refresh that was asked for later wins over a slow first load', async () => {
  let answerFirst = (_: MktWorkDetail) => {};
  const first = new Promise<MktWorkDetail>(resolve => {
    answerFirst = resolve;
  });
  // The first call gets the promise that is held back; later calls get the new title at once.
  const fetchDetail = vi.fn(async () => detail({ title: '新' })).mockReturnValueOnce(first);
  const { store, reload, refresh } = createWorkLoader({ fetchDetail, fetchContent: async () => content });
  const loading = reload();
  await refresh();
  // Comes after the refresh has finished. The reload is request 1 and the refresh 2, so this
  // answer is dropped, yet the reload still ends the loading state.
  answerFirst(detail());
  await loading;
  expect(store.getState()).toMatchObject({ detail: { title: '新' }, isLoading: false });
});

test('what is paid for is fetched beside the first load only, and shown to those who may see it', async () => {
  const fetchDetail = vi.fn(async () => detail());
  const fetchContent = vi.fn(async () => content);
  const { store, reload, refresh } = createWorkLoader({ fetchDetail, fetchContent, prefetchFull: true });
  await reload();
  await reload();
  // Two reloads but one prefetch, and its content stays out of the store because the viewer has no
  // access.
  expect([fetchContent.mock.calls.length, store.getState().full]).toEqual([1, null]);
  fetchDetail.mockResolvedValue(detail({ can_access_full: true }));
  await refresh();
  expect(store.getState().full).toBe(content);
});

test('a work that is gone says so, and a failed refresh leaves it on the screen', async () => {
  const gone = Object.assign(new Error('x'), { code: 'NOT_FOUND' });
  const fetchDetail = vi.fn(async () => detail()).mockRejectedValueOnce(gone);
  const { store, reload, refresh } = createWorkLoader({ fetchDetail, fetchContent: async () => content });
  await reload();
  expect(store.getState().error).toContain('可能已下架');
  await reload();
  // Fails just the refresh, after the second reload has put a detail into the store.
  fetchDetail.mockRejectedValueOnce(new Error('断网了'));
  await refresh();
  expect(store.getState()).toMatchObject({ detail: { id: 'w1' }, refreshError: '断网了' });
});
