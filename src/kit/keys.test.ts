import { expect, test } from 'vitest';
import { historyCommandOf } from './keys';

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
