import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { type LoadPage, usePagedList } from './usePagedList';

type Item = { id: number; isRead?: boolean };

test('a list stays when it fails to load anew, ends where its service says, and begins empty for another question', async () => {
  let isOffline = false;
  // The second page holds nothing that is new.
  const pages: Record<number, Item[]> = { 1: [{ id: 1 }, { id: 2 }], 2: [{ id: 2 }], 3: [{ id: 3 }] };
  const read = async (page: number, total: number) => {
    if (isOffline) throw new Error('断网');
    return { items: pages[page] ?? [], total };
  };
  const untold: LoadPage<Item> = page => read(page, page < 3 ? Infinity : 0);
  const counted: LoadPage<Item> = page => read(page, 9);
  const { result, act, rerender } = await renderHook(
    (props?: { load: LoadPage<Item> }) => usePagedList<Item>(props?.load ?? untold),
    { initialProps: { load: untold } },
  );
  const shown = () => [
    result.current.items.map(({ id }) => id),
    result.current.hasMore,
    result.current.error,
  ];
  await expect.poll(shown).toEqual([[1, 2], true, null]);
  await act(() => result.current.loadMore());
  await expect.poll(() => result.current.page).toBe(2);
  await act(() => result.current.loadMore());
  await expect.poll(shown).toEqual([[1, 2, 3], false, null]);

  isOffline = true;
  await act(() => result.current.reload());
  await expect.poll(shown).toEqual([[1, 2, 3], false, '断网']);
  await rerender({ load: counted });
  await expect.poll(shown).toEqual([[], false, '断网']);

  isOffline = false;
  await act(() => result.current.reload());
  await expect.poll(shown).toEqual([[1, 2], true, null]);
  await act(() => result.current.loadMore());
  await expect.poll(shown).toEqual([[1, 2], false, null]);
});
