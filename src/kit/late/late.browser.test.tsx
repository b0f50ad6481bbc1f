import { Suspense } from 'react';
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
  await expect.element(page.getByText('这里显示出错了')).toBeVisible();
  await expect.element(page.getByText('旁边')).toBeVisible();
  tags = ['雪夜', '车站'];
  await page.getByRole('button', { name: '重试' }).click();
  await expect.element(page.getByText('雪夜、车站')).toBeVisible();
  vi.restoreAllMocks();
});
