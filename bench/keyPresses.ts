import type { Page } from 'playwright';

export const frameMs = 1000 / 60;
const presses = 60;

/**
 * Answers the milliseconds from the next key press to the end of the frame that shows it. A handled key waits for the
 * display's next beat, anywhere from no time to a whole frame in any page: that wait, from the key's release to the
 * start of the frame, is not counted.
 */
const timeNextKey = `window.keyTime = new Promise(resolve => {
  let releasedAt = Infinity;
  addEventListener('keyup', () => (releasedAt = performance.now()), { capture: true, once: true });
  addEventListener('keydown', ({ timeStamp }) => requestAnimationFrame(() => {
    const wait = Math.min(Math.max(0, performance.now() - releasedAt), ${frameMs});
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now() - timeStamp - wait);
    port2.postMessage(0);
  }), { capture: true, once: true });
}); undefined`;

/** Types into what has the focus, and answers the 95th percentile. The text ends as it began. */
export async function timeTyping(page: Page): Promise<number> {
  const times: number[] = [];
  for (let press = 0; press < presses; press++) {
    await page.evaluate(timeNextKey);
    await page.keyboard.press(press < presses / 2 ? 'a' : 'Backspace');
    times.push(await page.evaluate<number>('keyTime'));
  }
  return times.sort((a, b) => a - b)[Math.ceil(presses * 0.95) - 1] ?? Number.NaN;
}
