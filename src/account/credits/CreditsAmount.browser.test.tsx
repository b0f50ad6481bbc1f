import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { CreditsAmount } from './CreditsAmount';

test('only a large amount is rounded, until it is clicked', async () => {
  const { container, rerender } = await render(<CreditsAmount value={9999} signed />);
  expect(container.textContent).toBe('+9,999\u00a0额度');
  expect(container.querySelector('button')).toBeNull();

  await rerender(<CreditsAmount value={1_234_500} />);
  expect(container.textContent).toBe('≈123.5万\u00a0额度');
  await page.getByTitle('¥2.469').click();
  expect(container.textContent).toBe('1,234,500\u00a0额度');
});
