import { expect, onTestFinished, test } from 'vitest';
import { silenceBrowserKeys } from './keys';

test('on a Mac no key opens a page of the browser over the studio, and ⌘H still hides it', () => {
  Object.assign(globalThis, { tavrelFacts: { platform: 'darwin' } });
  onTestFinished(() => void Reflect.deleteProperty(globalThis, 'tavrelFacts'));
  silenceBrowserKeys();
  const isSilent = (key: string, more: KeyboardEventInit = {}) =>
    !document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key, metaKey: true, bubbles: true, cancelable: true, ...more }),
    );
  expect(['y', ',', 't', 'h', 'c', 'Backspace'].map(key => isSilent(key))).toEqual([
    true,
    true,
    true,
    false,
    false,
    false,
  ]);
  expect(isSilent('Backspace', { shiftKey: true })).toBe(true);
});
