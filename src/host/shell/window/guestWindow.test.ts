/*
 * Checks, with a fake pipe and main page that record each command, that a guest window still loads
 * its address when the browser refuses to size it.
 */
import { expect, test } from 'vitest';
import type { BrowserPage, TargetInfo } from '../browser/browserPage';
import type { BrowserPipe } from '../browser/browserPipe';
import { createGuestWindows } from './guestWindow';

test('a window whose size the browser refuses opens all the same', async () => {
  const sent: string[] = [];
  let tell = (_: { targetInfo: Partial<TargetInfo> }) => {};
  const send = async (method: string) => {
    sent.push(method);
    // Plays the browser's part: evaluating the opening script announces the new target. The opener
    // must be `main`, or the event is ignored and the opening runs into its timeout.
    if (method === 'Runtime.evaluate') tell({ targetInfo: { openerId: 'main', targetId: 'guest' } });
    if (method === 'Browser.setWindowBounds') throw new Error('To resize the window, restore it first');
    return { bounds: {}, sessionId: 's', windowId: 1 };
  };
  const pipe = {
    send,
    tell: send,
    on(method: string, listener: typeof tell) {
      if (method === 'Target.targetCreated') tell = listener;
      return () => {};
    },
  } as unknown as BrowserPipe;
  const main = { targetId: 'main', send, getBounds: async () => ({}) } as unknown as BrowserPage;
  await createGuestWindows(pipe, Promise.resolve(main)).openBrowser('https://example.com');
  // Reached only when the refused bounds were swallowed on the way.
  expect(sent.at(-1)).toBe('Page.navigate');
});
