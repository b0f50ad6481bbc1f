import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ErrorCard } from './ErrorCard';

test('an error is said to be copied once it is on the clipboard', async () => {
  const answers = [false, true];
  await render(<ErrorCard title="生成失败" onCopyError={async () => answers.shift() ?? false} />);
  const copy = page.getByRole('button', { name: '复制错误' });
  await copy.click();
  await expect.element(copy).toBeVisible();
  await copy.click();
  await expect.element(page.getByRole('button', { name: '已复制' })).toBeVisible();
});
