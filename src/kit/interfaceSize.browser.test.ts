import { afterAll, expect, test } from 'vitest';
import { keepInterfaceSize } from './interfaceSize';

afterAll(keepInterfaceSize());

test.each([
  ['-', true, true],
  ['0', true, false],
  ['-', false, false],
])('%s, with Ctrl: %s, is kept from the browser: %s, and from nobody else', (key, ctrlKey, isKept) => {
  let isFree = false;
  const listen = (event: Event) => {
    isFree = !event.defaultPrevented;
  };
  window.addEventListener('keydown', listen, { once: true });
  const event = new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true });
  document.body.dispatchEvent(event);
  expect([event.defaultPrevented, isFree]).toEqual([isKept, true]);
});
