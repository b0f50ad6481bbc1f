/*
 * Types into the title's field in a browser, ending once with Enter and once with Escape, and
 * checks which names reach `onRename`.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FrameTitle } from './FrameTitle';

test('what is typed after a click takes the place of the whole title; Escape keeps the old one', async () => {
  const rename = vi.fn();
  await render(<FrameTitle shown="山" value="山" tooltip="改名" fieldLabel="标题" onRename={rename} />);
  // The test doesn't clear the field: getting 海 and not 山海 shows that the old text was selected.
  for (const keys of ['海{Enter}', '湖{Escape}']) {
    await page.getByTitle('改名').click();
    await userEvent.keyboard(keys);
  }
  expect(rename.mock.calls).toEqual([['海']]);
});
