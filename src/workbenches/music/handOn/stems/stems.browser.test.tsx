/*
 * Runs the stems section in a real browser against small zip archives built in memory and served
 * by blob URLs. One test checks what a failed split leaves on the page, the other which audio
 * elements are playing after presses and scrolling.
 */
import { BlobReader, BlobWriter, TextReader, ZipWriter } from '@zip.js/zip.js';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { wavFile } from '@/common/wav';
import type { MusicStems, MusicWork } from '../../model/musicWork';
import { SongStemsSection } from './SongStemsSection';

test('the tracks of an earlier split stay at hand when the next one fails, also those in an archive', async () => {
  const zip = new ZipWriter(new BlobWriter('application/zip'));
  // The text isn't playable sound, which doesn't matter here: listing an archive goes by file
  // names and reads no track.
  await zip.add('drums.wav', new TextReader('beat'));
  const archive = { assetUrl: URL.createObjectURL(await zip.close()) };
  const stems: MusicStems = {
    mode: '5',
    prevMode: '12',
    status: 'failed',
    failReason: '服务繁忙',
    tracks: [],
    archive,
  };
  const song = { id: 'song', title: '夜', stems } as unknown as MusicWork;
  await render(<SongStemsSection record={song} nodeId="n" />);
  await expect.element(page.getByText('音轨分离未成功：服务繁忙')).toBeVisible();
  await expect.element(page.getByRole('button', { name: /更多操作/ })).toBeVisible();
  // The reason must appear once, not again in a second message.
  expect(page.getByText('服务繁忙').elements()).toHaveLength(1);
});

test('one track is heard at a time, also out of an archive, and wherever the user scrolls', async () => {
  const zip = new ZipWriter(new BlobWriter('application/zip'));
  // 240,000 samples at 4,000 a second make a minute of silence, so no track ends by itself during
  // the test.
  for (const name of ['vocals.wav', 'drums.wav'])
    await zip.add(name, new BlobReader(wavFile([new Int16Array(60 * 4000)], 4000)));
  const archive = { assetUrl: URL.createObjectURL(await zip.close()) };
  const stems: MusicStems = { mode: '5', status: 'done', tracks: [], archive };
  const { container } = await render(
    <div style={{ height: 200, overflow: 'auto' }}>
      <SongStemsSection record={{ id: 'a', title: '夜', stems } as MusicWork} nodeId="n" />
      <div style={{ height: 1000 }} />
    </div>,
  );
  const heard = () => [...document.querySelectorAll('audio')].map(audio => !audio.paused);
  const listen = page.getByRole('button', { name: '试听', exact: true });
  await listen.first().click();
  await expect.poll(heard).toEqual([true, false]);
  // Waits until a row is reported out of view. The timeout then leaves other observers a turn to
  // react before the sound is checked.
  await new Promise<void>(resolve => {
    const watcher = new IntersectionObserver(([row]) => row?.isIntersecting || setTimeout(resolve));
    for (const row of container.querySelectorAll('li')) watcher.observe(row);
    container.firstElementChild?.scrollTo(0, 1000);
  });
  expect(heard()).toEqual([true, false]);
  // The playing row's button now has the pause label, so the exact name matches only the second
  // row.
  await listen.click();
  await expect.poll(heard).toEqual([false, true]);
  await expect.element(page.getByRole('slider', { name: '鼓试听进度' })).toBeVisible();
  await page.getByRole('button', { name: '暂停试听' }).click();
  await expect.poll(heard).toEqual([false, false]);
});
