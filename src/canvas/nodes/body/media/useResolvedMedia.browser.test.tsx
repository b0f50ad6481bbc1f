/*
 * Browser tests of the hook against two shared registries, the stored media and the list of media
 * still arriving. One checks that a reload never drops the pending state, the others when an
 * arriving picture may appear by its link.
 */
import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import { smallPictures } from '@/storage/media/smallPictures';
import { useResolvedMedia } from './useResolvedMedia';

test('a medium that is not here yet is waited for while it is looked for again', async () => {
  // The browser edition asks its back end first, and a busy machine takes its time.
  const patience = { timeout: 30_000 };
  // A well-formed reference to a file that the test never stores, so looking for it leaves it
  // pending.
  const image = `asset://${'a'.repeat(64)}`;
  const shown: unknown[] = [];
  const { result, act } = await renderHook(() => {
    const media = useResolvedMedia({ image });
    shown.push(media.mediaState);
    return media;
  });
  await expect.poll(() => result.current.mediaState, patience).toBe('pending');
  // Drops the states seen while mounting, so that the check below covers the renders from the
  // reload on.
  shown.length = 0;
  await act(() => result.current.reload());
  await expect.poll(() => result.current.isResolving, patience).toBe(false);
  // Whoever asks the cloud for it in between would begin anew each time.
  expect(new Set(shown)).toEqual(new Set(['pending']));
});

test('a result is shown by its link only when it could not be stored', async () => {
  const image = 'http://127.0.0.1:1/made.png';
  arrivingMedia.add(image);
  const strip = smallPictures.find(image);
  const { result, act } = await renderHook(() => useResolvedMedia({ image }));
  // The timer wins only if the strip's picture is still unsettled after 300 ms.
  expect(await Promise.race([strip, new Promise(resolve => setTimeout(resolve, 300, 'waits'))])).toBe(
    'waits',
  );
  expect(result.current).toMatchObject({ isResolving: true, resolvedImage: undefined });

  // Ending the first try releases both waiters, and no thumbnail comes of this address, so the
  // link itself is shown.
  await act(() => arrivingMedia.endTry(image));
  await expect.poll(() => result.current.resolvedImage, { timeout: 30_000 }).toBe(image);
  expect(await strip).toBe(image);
  arrivingMedia.delete(image);
});

test('a result that was copied while it was stored shows by its link: the file is with the original', async () => {
  const image = 'http://127.0.0.1:1/copied.png';
  arrivingMedia.add(image);
  const { result, act } = await renderHook(() => useResolvedMedia({ image }));
  await act(() => arrivingMedia.delete(image));
  await expect.poll(() => result.current.resolvedImage, { timeout: 30_000 }).toBe(image);
});
