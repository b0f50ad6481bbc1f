import { ffmpeg } from '@tests/builders/films';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { NodeView } from '../registry/records';
import { VideoPlayer } from './VideoPlayer';

test.each([
  ['camera.mov', 'prores'],
  ['old.avi', 'mpeg4'],
])('%s, which no browser plays, says so, and offers no reload that can’t help', async (name, codec) => {
  const film = await ffmpeg(`-f lavfi -i testsrc=s=64x64:d=0.2 -c:v ${codec}`, name);
  const handlers = { onLoad() {}, onPosterError() {}, onReload() {} };
  const node = { id: 'a', data: { video: `asset://${name}` } } as NodeView;
  await render(<VideoPlayer node={node} src={URL.createObjectURL(film)} {...handlers} />);
  await expect.element(page.getByText('无法播放这种视频编码')).toBeVisible();
  expect(page.getByRole('button', { name: '重新加载' }).elements()).toEqual([]);
});
