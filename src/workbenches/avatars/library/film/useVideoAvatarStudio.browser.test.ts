/*
 * Runs the film studio hook in a browser with an intake that the test completes by hand, and
 * checks when a chosen film outlives an opening. A film stays until something was made of it;
 * after that, the next opening clears the form.
 */
import { expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { pendingClips } from '../../services';
import { useVideoAvatarStudio } from './useVideoAvatarStudio';

test('a film that nothing was made of yet is there at the next opening, also while it is still uploaded', async () => {
  vi.spyOn(pendingClips, 'start').mockReturnValue('job');
  // Holds the resolvers of the begun uploads, so that the test decides when one ends.
  const uploads: (() => void)[] = [];
  const intake = (file: File) =>
    new Promise<never>(resolve => {
      const videoUrl = `https://cdn.test/${file.name}`;
      uploads.push(() => resolve({ ok: true, videoUrl, coverUrl: videoUrl, videoSec: 12 } as never));
    });
  const { result, act } = await renderHook(() => useVideoAvatarStudio({ avatars: [], jobs: [], intake }));
  const pick = (name: string) => act(() => void result.current.pickFile(new File([], name)));
  const finish = () => act(async () => uploads.pop()?.());

  await pick('first');
  await finish();
  await act(() => result.current.change({ name: '阿水', voiceId: 'Deep_Voice_Man' }));
  await act(() => result.current.generate());
  await pick('second');
  await act(() => result.current.open());
  expect(result.current.isBusy).toBe(true);
  await finish();
  // Opening also lifts the one-second pause after a start. Without it, the second generate below
  // could be refused as a double click, and the film would never count as used.
  await act(() => result.current.open());
  expect(result.current.form.videoUrl).toBe('https://cdn.test/second');

  await act(() => result.current.change({ name: '阿山', voiceId: 'Deep_Voice_Man' }));
  await act(() => result.current.generate());
  // Another day, in another window.
  const later = await renderHook(() => useVideoAvatarStudio({ avatars: [], jobs: [], intake }));
  await later.act(() => later.result.current.open());
  expect(later.result.current.form).toMatchObject({ videoUrl: '', voiceId: '' });
});
