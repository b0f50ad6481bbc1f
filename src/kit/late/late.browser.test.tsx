import { Suspense } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { latePart } from './latePart';

test('a part that can not be drawn fails in its own place, and can be drawn again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let tags: string[] | null = null;
  const Tags = latePart(async () => () => <p>{(tags as string[]).join('、')}</p>);
  await render(
    <Suspense>
      <p>旁边</p>
      <Tags />
    </Suspense>,
  );
  await expect.element(page.getByText('这部分内容无法显示')).toBeVisible();
  await expect.element(page.getByText('旁边')).toBeVisible();
  tags = ['雪夜', '车站'];
  await page.getByRole('button', { name: '重试' }).click();
  await expect.element(page.getByText('雪夜、车站')).toBeVisible();
  vi.restoreAllMocks();
});

test('a part that was loaded ahead is there at once: a key pressed right after would be lost', async () => {
  const Late = latePart(async () => () => <p>提示词</p>);
  await Late.load();
  const place = document.createElement('div');
  flushSync(() =>
    createRoot(place).render(
      <Suspense>
        <Late />
      </Suspense>,
    ),
  );
  expect(place.textContent).toBe('提示词');
});
