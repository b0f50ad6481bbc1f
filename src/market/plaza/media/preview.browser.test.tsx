import { ffmpeg } from '@tests/builders/films';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { PlazaCard } from '../cards/PlazaCard';

test('a film plays on while its sound is switched, and a double click chooses it once', async () => {
  const film = await ffmpeg('-f lavfi -i color=s=64x64:r=10 -t 2', 'film.webm');
  const cover = { mode: 'video' as const, cover_url: URL.createObjectURL(film) };
  const open = vi.fn();
  await render(
    <div style={{ width: 200, height: 200 }}>
      <PlazaCard cover={cover} title="灯塔" openLabel="打开" onOpen={open} interactive>
        灯塔
      </PlazaCard>
    </div>,
  );
  const shown = () => document.querySelector('video');
  await userEvent.hover(page.getByRole('article'));
  await expect.poll(() => shown()?.paused).toBe(false);
  await page.getByRole('button', { name: '打开声音' }).click();
  await expect.element(page.getByRole('button', { name: '关闭声音' })).toBeVisible();
  expect(shown()).toMatchObject({ paused: false, muted: false });
  await userEvent.unhover(page.getByRole('article'));
  await expect.poll(() => shown()?.paused).toBe(true);
  await page.getByRole('button', { name: '打开', exact: true }).dblClick();
  expect(open).toHaveBeenCalledOnce();
});
