/*
 * Runs the real player bar in a browser with silent sound files, and checks a rendered cover by
 * its pixels. The bar is wired to a real workbench state, so a click passes through the actions to
 * the audio element and on to the stored place. Much of this happens after loading or media
 * events, hence the polling.
 */
import { useMemo } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { wavFile } from '@/common/wav';
import { claimActiveAudio } from '@/storage/media/playback/activeAudio';
import { renderCoverPng } from '../handOn/export/renderCoverPng';
import type { MusicWork } from '../model/musicWork';
import { externalSong } from '../model/sources';
import { useMusicWorkbenchState } from '../state/musicWorkbench';
import { readLastPlayed, rememberLastPlayed } from '../state/playerMemory';
import { MusicPlayerBar } from './MusicPlayerBar';
import { playQueue } from './queue';

/** So long that it doesn't end on a busy machine, and silent, so that nobody hears the test. */
const tenMinutes = () => URL.createObjectURL(wavFile([new Int16Array(600 * 4000)], 4000));

/**
 * Each call makes a new address by default, so calling it twice with one id gives the same song at
 * another address.
 */
const song = (id: string, url = tenMinutes()): MusicWork => ({
  ...externalSong(id, 0, { title: id, lyrics: '词', instrumental: false, durationSec: 600 }),
  audio: { assetUrl: url },
});

/**
 * Passes the same songs as wall and library. The queue is worked out again when the songs or the
 * player's song change.
 */
function Bar({ songs }: { songs: readonly MusicWork[] }) {
  const { state, actions } = useMusicWorkbenchState();
  const queue = useMemo(() => playQueue(songs, songs, state.player.id), [songs, state.player.id]);
  return <MusicPlayerBar state={state} actions={actions} songs={songs} queue={queue} ready />;
}

/**
 * Looked up anew on each call, so that it finds the element now on the page.
 */
const sound = () => document.querySelector('audio') as HTMLAudioElement;
const progress = page.getByRole('slider', { name: '播放进度' });

test('a song goes on where it was left, also from another address, until something else sounds', async () => {
  await page.viewport(960, 600);
  // Must come before the render, because the workbench reads the stored place when it is created.
  // 83 seconds shows as 1:23.
  rememberLastPlayed({ id: '甲', pos: 83 });
  const other = song('乙');
  const { rerender, unmount } = await render(<Bar songs={[song('甲'), other]} />);
  await expect.element(progress).toHaveAttribute('aria-valuetext', '1:23 / 10:00');
  expect(sound().paused).toBe(true);

  await page.getByRole('button', { name: '播放', exact: true }).click();
  // Beyond 83.2 the sound is really running, not merely placed at 83.
  await expect.poll(() => sound().currentTime).toBeGreaterThan(83.2);
  // The same id with a new address makes the element load again; it should go on from its last
  // place, not from the start.
  await rerender(<Bar songs={[song('甲'), other]} />);
  // While the sound is paused this yields false, which fails the comparison and makes the poll try
  // again.
  await expect.poll(() => !sound().paused && sound().currentTime).toBeGreaterThan(83.2);

  // Another claim on the active audio has to pause the song and turn the button back to play.
  claimActiveAudio(() => {});
  await expect.poll(() => sound().paused).toBe(true);
  await expect.element(page.getByRole('button', { name: '播放', exact: true })).toBeVisible();

  (progress.element() as HTMLElement).focus();
  await userEvent.keyboard('{ArrowRight}');
  // One key press adds 5 seconds to a place past 83.2, and a seek by key is saved without waiting.
  await expect.poll(() => readLastPlayed()?.pos).toBeGreaterThan(88);
  await page.getByRole('button', { name: '下一首' }).click();
  await expect.element(page.getByRole('button', { name: '下一首' })).toBeDisabled();
  await expect.poll(() => readLastPlayed()?.id).toBe('乙');
  await page.getByRole('button', { name: '关闭播放条' }).click();
  await expect.poll(readLastPlayed).toBeNull();
  await unmount();
});

test('a film’s cover has the colours of its palette', async () => {
  const png = await renderCoverPng({ palette: 2, motif: 'vinyl', seed: 1 });
  const picture = await createImageBitmap(new Blob([png]));
  expect([picture.width, picture.height]).toEqual([1280, 720]);
  const context = new OffscreenCanvas(1280, 720).getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(picture, 0, 0);
  // Reads one pixel near the top left corner. Should a channel be absent it counts as 0, and a
  // green of 0 fails the test.
  const [red = 0, green = 0, blue = 0] = context.getImageData(2, 2, 1, 1).data;
  expect(green).toBeGreaterThan(red + 60);
  expect(green).toBeGreaterThan(blue);
});
