/*
 * Runs the dock with a real prompt field in a browser, first by its handle and then by the Escape
 * key. The steps build on each other: each starts from the width, menu or focus that the one
 * before left.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { PromptField } from '../field/PromptField';
import { PromptFocusDock } from './PromptFocusDock';

test('the dock keeps the width that the hand gives it, and leaves Escape to an open menu', async () => {
  await page.viewport(1400, 800);
  writeSetting(settingsKeys.promptFocusWidth, '5000');
  const onClose = vi.fn();
  await render(
    <PromptFocusDock charCount={0} onClose={onClose}>
      <PromptField prompt="" tokens={[]} onChange={() => {}} />
    </PromptFocusDock>,
  );
  const handle = page.getByTitle('拖拽调整宽度，双击复位默认');
  // The first double click leaves the stored width for 440, the second goes to 700, which is the
  // largest share of 0.5 of the 1400 pixel viewport.
  for (const width of [440, 700]) {
    await handle.dblClick();
    // The handle must have come to rest before it is aimed at again.
    await expect.poll(() => handle.element().parentElement?.offsetWidth).toBe(width);
  }
  // The count stands inside the panel, so dragging the handle there makes the panel narrower than
  // 700.
  await userEvent.dragAndDrop(handle, page.getByText('0 字'));
  await expect.poll(() => Number(readSetting(settingsKeys.promptFocusWidth))).toBeLessThan(700);

  await page.getByRole('textbox').click({ button: 'right' });
  await expect.element(page.getByText('粘贴')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  expect(onClose).not.toHaveBeenCalled();
  // Focus has to be back in the text before the second Escape, which then finds no menu to close.
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  // The setting outlives the render, and a later test would start from the dragged width.
  removeSetting(settingsKeys.promptFocusWidth);
});
