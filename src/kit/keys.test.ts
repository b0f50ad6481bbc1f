import { expect, onTestFinished, test, vi } from 'vitest';
import { historyCommandOf, listenToKeysLast } from './keys';

test.each([
  [{ ctrlKey: true, key: 'z' }, 'undo'],
  [{ metaKey: true, shiftKey: true, key: 'Z' }, 'redo'],
  [{ ctrlKey: true, key: 'y' }, 'redo'],
  [{ ctrlKey: true, altKey: true, key: 'z' }, undefined],
  // What a browser sends when it fills in a field.
  [{}, undefined],
])('%j asks a history for %s', (press, command) => {
  expect(historyCommandOf(press as KeyboardEvent)).toBe(command);
});

test('who wants to hear last of a key hears after those who began to listen later', () => {
  const way = [new EventTarget(), new EventTarget()] as const;
  vi.stubGlobal('document', way[0]);
  vi.stubGlobal('window', way[1]);
  onTestFinished(() => void vi.unstubAllGlobals());
  const heard: string[] = [];
  const stop = listenToKeysLast(() => heard.push('last'));
  window.addEventListener('keydown', () => heard.push('later'));
  const press = () => {
    for (const place of way) place.dispatchEvent(new Event('keydown'));
  };
  press();
  press();
  stop();
  press();
  expect(heard).toEqual(['later', 'last', 'later', 'last', 'later']);
});
