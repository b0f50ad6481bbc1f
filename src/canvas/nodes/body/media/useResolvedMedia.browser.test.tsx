import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { useResolvedMedia } from './useResolvedMedia';

test('a medium that is not here yet is waited for while it is looked for again', async () => {
  // The browser edition asks its back end first, and a busy machine takes its time.
  const patience = { timeout: 30_000 };
  const image = `asset://${'a'.repeat(64)}`;
  const shown: unknown[] = [];
  const { result, act } = await renderHook(() => {
    const media = useResolvedMedia({ image });
    shown.push(media.mediaState);
    return media;
  });
  await expect.poll(() => result.current.mediaState, patience).toBe('pending');
  shown.length = 0;
  await act(() => result.current.reload());
  await expect.poll(() => result.current.isResolving, patience).toBe(false);
  // Whoever asks the cloud for it in between would begin anew each time.
  expect(new Set(shown)).toEqual(new Set(['pending']));
});
