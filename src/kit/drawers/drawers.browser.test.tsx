/*
 * Mounts real drawers and a draggable tab in a browser and reads back what the user and the
 * neighbours would notice: the covered width, the reported width, the stored setting and the
 * clicks. The open drawer is module state and the settings outlast a test, so the tests close
 * their drawers and remove their keys at the end.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { useCoveredRight } from '../covers/useCoveredRight';
import { closeSideDrawer, openSideDrawer } from './openDrawer';
import { SideDrawer } from './SideDrawer';
import { useDraggableTab } from './useDraggableTab';

const key = settingsKeys.promptFocusWidth;
/**
 * An `output` element has the role `status`, by which the first test finds it.
 */
const CoveredRight = () => <output>{useCoveredRight()}</output>;

test('drawers take turns, and everything beside the open one learns its width at once', async () => {
  await page.viewport(1000, 700);
  // Both drawers read this width; 500 lies within the limits of 320 and 0.75 × 1000 = 750.
  writeSetting(key, '500');
  const onWidthChange = vi.fn();
  const drawers = (widthBoost: number) => (
    <>
      <CoveredRight />
      <SideDrawer id="a" label="A" storageKey={key} widthBoost={widthBoost} onWidthChange={onWidthChange}>
        first
      </SideDrawer>
      <SideDrawer id="b" label="B" storageKey={key}>
        second
      </SideDrawer>
    </>
  );
  const { rerender } = await render(drawers(0));
  const covered = page.getByRole('status');
  await expect.element(covered).toHaveTextContent('0');
  openSideDrawer('a');
  await expect.element(covered).toHaveTextContent('500');
  await rerender(drawers(200));
  // 500 + 200 = 700, still below the widened limit of 0.9 × 1000 = 900.
  await expect.element(covered).toHaveTextContent('700');
  await page.viewport(700, 700);
  // The resize first clamps the width itself to 0.75 × 700 = 525; with the boost that makes 725,
  // which is cut to 0.9 × 700 = 630.
  await expect.poll(() => onWidthChange.mock.lastCall).toEqual([630]);

  openSideDrawer('b');
  await expect.poll(() => document.querySelectorAll('.chatdrawer.show').length).toBe(1);
  const hint = page.getByTitle('点击关闭');
  await hint.click();
  await expect.element(hint).not.toBeInTheDocument();
  // The click stores that the hint is known, so it won't be shown again until the setting is
  // removed.
  expect(readSetting(settingsKeys.drawerWidthHint)).toBe('1');
  closeSideDrawer('b');
  await expect.element(covered).toHaveTextContent('0');
  removeSetting(key);
  removeSetting(settingsKeys.drawerWidthHint);
});

test('a dragged drawer alone follows the grip, and all else when that is let go', async () => {
  await page.viewport(1000, 700);
  writeSetting(key, '500');
  const onWidthChange = vi.fn();
  await render(
    <SideDrawer id="c" label="C" storageKey={key} showWidthHint={false} onWidthChange={onWidthChange}>
      third
    </SideDrawer>,
  );
  openSideDrawer('c');
  const grip = page.getByTitle('拖拽调整宽度，双击复位默认').element();
  // No real pointer takes part.
  grip.setPointerCapture = () => {};
  const move = (type: string, clientX: number) =>
    grip.dispatchEvent(new PointerEvent(type, { clientX, button: 0, bubbles: true }));
  move('pointerdown', 500);
  move('pointermove', 440);
  // The grip went 60 pixels to the left, so 500 + 500 − 440 = 560. The move handler writes the
  // style directly, so that no waiting is needed.
  expect(grip.parentElement?.style.width).toBe('560px');
  // Only the width from mounting has been reported so far.
  expect(onWidthChange.mock.calls).toEqual([[500]]);
  move('pointerup', 440);
  await expect.poll(() => onWidthChange.mock.lastCall).toEqual([560]);
  expect(readSetting(key)).toBe('560');
  closeSideDrawer('c');
  removeSetting(key);
});

/**
 * The fixed frame is the tab's `offsetParent`, from whose height the hook works out how far down
 * the tab may go.
 */
function Tab({ onOpen }: { onOpen(): void }) {
  const { top, ref, dragHandlers, shouldHandleClick } = useDraggableTab(key, 88);
  return (
    <div style={{ position: 'fixed', inset: 0 }}>
      <button
        ref={ref}
        type="button"
        style={{ position: 'absolute', top, height: 40 }}
        {...dragHandlers}
        onClick={() => shouldHandleClick() && onOpen()}
      >
        tab
      </button>
      <p style={{ position: 'absolute', top: 400, left: 200 }}>below</p>
    </div>
  );
}

test('a dragged tab stays where it was left, and opens nothing', async () => {
  // A stored top that isn't above zero is ignored, so the tab starts at its default of 88.
  writeSetting(key, '-5');
  const onOpen = vi.fn();
  await render(<Tab onOpen={onOpen} />);
  const tab = page.getByRole('button', { name: 'tab' });
  expect(tab.element().getBoundingClientRect().top).toBe(88);
  await userEvent.dragAndDrop(tab, page.getByText('below'));
  expect(onOpen).not.toHaveBeenCalled();
  // A loose bound, as the exact top depends on where the pointer took hold of the tab.
  expect(Number(readSetting(key))).toBeGreaterThan(300);
  await tab.click();
  expect(onOpen).toHaveBeenCalledOnce();
  removeSetting(key);
});
