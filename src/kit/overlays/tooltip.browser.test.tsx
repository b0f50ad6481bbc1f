import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from '../controls/Button';
import { Tooltip } from './Tooltip';

const tip = page.getByRole('tooltip');

test('describes its trigger when the keyboard reaches it', async () => {
  const onFocus = vi.fn();
  await render(
    <Tooltip content="saves the project" delay={0}>
      <button type="button" onFocus={onFocus}>
        save
      </button>
    </Tooltip>,
  );
  const trigger = page.getByText('save', { exact: true });
  await userEvent.keyboard('{Tab}');
  await expect.element(tip).toBeVisible();
  await expect.element(trigger).toHaveAccessibleDescription('saves the project');
  expect(onFocus).toHaveBeenCalled();
  await userEvent.keyboard('{Escape}');
  await expect.element(tip).not.toBeInTheDocument();
});

test('goes with the pointer, also from a trigger that was disabled meanwhile', async () => {
  const trigger = (disabled: boolean) => (
    <>
      <Tooltip content="help" delay={0}>
        <Button disabled={disabled}>run</Button>
      </Tooltip>
      <p style={{ marginTop: 200 }}>away</p>
    </>
  );
  const { rerender } = await render(trigger(false));
  await page.getByText('run').hover();
  await expect.element(tip).toBeVisible();
  await rerender(trigger(true));
  await page.getByText('away').hover();
  await expect.element(tip).not.toBeInTheDocument();
});
