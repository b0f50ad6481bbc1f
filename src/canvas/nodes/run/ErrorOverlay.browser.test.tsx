import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { registerNodeParts } from '../registry/nodeRegistry';
import { ErrorOverlay } from './ErrorOverlay';

test('what was corrected beside a failed node counts when 重试 is pressed', async () => {
  const [appliesTo, retry] = [vi.fn(() => false), vi.fn()];
  onTestFinished(registerNodeParts({ retries: { nodeCard: { appliesTo, retry } } }));
  const data = { apiModel: 'parlo-kling-pro', errorMessage: '内容未通过审核' };
  await render(<ErrorOverlay node={{ id: 'film', data }} />);
  appliesTo.mockReturnValue(true);
  await page.getByRole('button', { name: '重试', exact: true }).click();
  await expect.poll(() => retry.mock.calls).toEqual([['film', data]]);
});
