/*
 * Sends made-up key, mouse and drop events through a real page and judges by the answer of
 * `dispatchEvent`, which is false once a listener has prevented the default. The listeners that
 * the tests install stay for the tests after them.
 */
import { expect, onTestFinished, test } from 'vitest';
import { silenceBrowserKeys } from './keys';
import { hideTheBrowser } from './windowHabits';

// The key functions read the platform when they are called, not when they are imported, so this is
// early enough.
Object.assign(globalThis, { tavrelFacts: { platform: 'darwin' } });

test('on a Mac no key opens a page of the browser over the studio, and ⌘H still hides it', () => {
  silenceBrowserKeys();
  const isSilent = (key: string, more: KeyboardEventInit = {}) =>
    !document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key, metaKey: true, bubbles: true, cancelable: true, ...more }),
    );
  // ⌘C and ⌘H stay with the system and the browser. Backspace is silenced only together with
  // Shift, as the next check shows.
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

test('the page hears of a key first, also where its own listener goes behind all others', () => {
  silenceBrowserKeys();
  const heard: boolean[] = [];
  const listen = (event: KeyboardEvent) => heard.push(event.defaultPrevented);
  const putLast = () => window.addEventListener('keydown', listen, { once: true });
  // Adds the page's listener while the key is already on its way, at the window's capturing step.
  // The document's capturing step comes after it and moves the silencing listener behind, so the
  // page still finds the key unhandled.
  window.addEventListener('keydown', putLast, { capture: true, once: true });
  document.body.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'd', metaKey: true, bubbles: true, cancelable: true }),
  );
  expect(heard).toEqual([false]);
});

test('the browser’s menu opens in fields alone, also over a card that keeps its events to itself', () => {
  hideTheBrowser();
  const card = document.body.appendChild(document.createElement('section'));
  const fields = ['text', 'range', 'color'].map(type =>
    Object.assign(card.appendChild(document.createElement('input')), { type }),
  );
  // Also runs when an expectation fails, so no card is left for the next test.
  onTestFinished(() => card.remove());
  card.addEventListener('contextmenu', event => event.stopPropagation());
  const opensMenu = (target: Element) =>
    target.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  // True means that the menu opens: of the card and the three inputs, only the text field lets it.
  expect([card, ...fields].map(opensMenu)).toEqual([false, true, false, false]);
});

test('text is dropped into fields alone, and a card of the library nowhere', () => {
  hideTheBrowser();
  const field = document.body.appendChild(document.createElement('p'));
  onTestFinished(() => field.remove());
  field.contentEditable = 'true';
  function takes(target: Element, ...more: string[]) {
    const dataTransfer = new DataTransfer();
    for (const type of ['text/plain', ...more]) dataTransfer.setData(type, '猫');
    return target.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  }
  // The same field takes plain text but refuses it once the asset type comes along; the body
  // refuses even plain text.
  const taken = [takes(field), takes(field, 'application/x-asset-id'), takes(document.body)];
  expect(taken).toEqual([true, false, false]);
});
