import type { Page } from 'playwright';

/**
 * While Playwright records the network, the browser copies into that record each picture that it collects, which holds
 * the page for a tenth of a second, and every byte that crosses the bridge. No user's page is recorded. Playwright has
 * no public switch for it.
 */
export function recordNetwork(page: Page, command: 'enable' | 'disable'): Promise<unknown> {
  const { delegate } = Reflect.get(page, '_connection').toImpl(page);
  return delegate._mainFrameSession._client.send(`Network.${command}`);
}
