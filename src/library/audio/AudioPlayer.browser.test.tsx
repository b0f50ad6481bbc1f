import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { AudioPlayer } from './AudioPlayer';

/** A minute and five seconds of silence, as a WAV file of 8,000 one-byte samples a second. */
function silence(): string {
  const samples = new Uint8Array(65 * 8000).fill(128);
  const words = (...values: number[]) => new Uint32Array(values);
  const format = words(16, 0x1_0001, 8000, 8000, 0x8_0001);
  const parts = [
    'RIFF',
    words(36 + samples.length),
    'WAVEfmt ',
    format,
    'data',
    words(samples.length),
    samples,
  ];
  return URL.createObjectURL(new Blob(parts, { type: 'audio/wav' }));
}

test('the second player pauses the first, and the speeds go round', async () => {
  const audioUrl = silence();
  const { container } = await render(
    <>
      <AudioPlayer audioUrl={audioUrl} playbackRates={[1, 1.5, 2]} />
      <AudioPlayer audioUrl={audioUrl} />
    </>,
  );
  const [first, second] = container.querySelectorAll('audio');
  await expect.element(page.getByText('00:00 / 01:05').first()).toBeVisible();
  for (const playing of [first, second]) {
    await page.getByRole('button', { name: '播放', exact: true }).first().click();
    await expect.poll(() => [first?.paused, second?.paused]).toEqual([playing !== first, playing !== second]);
    await expect.element(page.getByRole('button', { name: '暂停' })).toBeVisible();
  }
  for (const rate of [1.5, 2, 1]) {
    await page.getByTitle('播放倍速').click();
    await expect.poll(() => first?.playbackRate).toBe(rate);
  }
});
