import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { openWebLink } from '@/platform/openLink';
import { offerUnopenedLinks } from './unopenedLinks';

test('a link that the system can’t open is offered for copying', async () => {
  onTestFinished(enterDesktop({ openExternal: async () => ({ success: false, error: 'xdg-open' }) }).leave);
  onTestFinished(offerUnopenedLinks());
  await render(<GlobalConfirmHost />);
  void openWebLink('http://127.0.0.1:9/accounts');
  await expect.element(page.getByRole('dialog')).toHaveTextContent('http://127.0.0.1:9/accounts');
  await expect.element(page.getByRole('button', { name: '复制地址' })).toBeVisible();
});
