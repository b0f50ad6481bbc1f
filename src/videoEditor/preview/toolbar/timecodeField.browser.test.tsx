/*
 * Checks in a browser when leaving the timecode field seeks and when it does not. The time prop is
 * changed by a rerender while the field is open, which plays the part of a running playhead.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TICKS_PER_SECOND } from '../../model/time';
import { TimecodeField } from './TimecodeField';

test('a field that is left as it was does not take the running time back', async () => {
  const seek = vi.fn();
  const at = (seconds: number) => (
    <TimecodeField
      time={seconds * TICKS_PER_SECOND}
      duration={60 * TICKS_PER_SECOND}
      fps={{ numerator: 25, denominator: 1 }}
      onTimeChange={seek}
    />
  );
  const screen = await render(at(1));
  // The locator is resolved anew on use, so it finds the button again after the input has replaced
  // it.
  const field = page.getByTitle('点击编辑时间');
  await field.click();
  await screen.rerender(at(2));
  await userEvent.tab();
  await expect.element(field).toHaveTextContent('00:00:02:00');
  expect(seek).not.toHaveBeenCalled();

  // Typed text, in contrast, is committed on leaving, and exactly once.
  await field.click();
  await userEvent.keyboard('00:00:05:00');
  await userEvent.tab();
  expect(seek.mock.calls).toEqual([[{ time: 5 * TICKS_PER_SECOND }]]);
});
