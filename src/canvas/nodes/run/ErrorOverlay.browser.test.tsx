import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { registerNodeParts } from '../registry/nodeRegistry';
import { ErrorOverlay } from './ErrorOverlay';

test('重试 acts at the first press, beside 充值 too, and on what was corrected since', async () => {
  const [appliesTo, retry] = [vi.fn(() => false), vi.fn()];
  onTestFinished(registerNodeParts({ retries: { nodeCard: { appliesTo, retry } } }));
  const data = { apiModel: 'parlo-kling-pro', errorMessage: '余额不足', errorClass: 'QUOTA' };
  await render(
    <article>
      <ErrorOverlay node={{ id: 'film', data }} />
    </article>,
  );
  await expect.element(page.getByRole('button', { name: '充值' })).toBeVisible();
  appliesTo.mockReturnValue(true);
  await page.getByRole('button', { name: '重试', exact: true }).click();
  await expect.poll(() => retry.mock.calls).toEqual([['film', data]]);
});
