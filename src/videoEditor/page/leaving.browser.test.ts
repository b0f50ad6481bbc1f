import { expect, test } from 'vitest';
import { guardAgainstUnload } from './leaving';

test('a reload waits for the text that is being typed, which is stored once its field is left', () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  let isDirty = false;
  field.onblur = () => {
    isDirty = true;
  };
  const stop = guardAgainstUnload({ getIsDirty: () => isDirty });
  field.focus();
  const press = new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true });
  field.dispatchEvent(press);
  stop();
  expect(press.defaultPrevented).toBe(true);
});
