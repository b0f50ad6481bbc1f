/*
 * Drives the editor's widgets with real input in a browser: a number field, a colour field, a
 * selectable list with item menus, and the toast stack. Small components wrap the widgets and
 * record what they report, and the tests compare those records or the drawn text with what the
 * input should lead to.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ColorField } from '@/kit/color/ColorField';
import { NumberField } from '@/kit/number/NumberField';
import { fieldPropsOf, useEditableValue } from '@/kit/number/useEditableValue';
import { PointerMenu, usePointerMenu } from '@/kit/overlays/PointerMenu';
import { SelectableList, useSelectableItem } from './selection/SelectableList';
import { ToastStack } from './ToastStack';
import { toast } from './toast';

function Width({ steps }: { steps: unknown[] }) {
  const width = useEditableValue({
    displayValue: '10',
    // Null turns a text down, so a half-typed `4*` gives no preview.
    parse: text => (Number.isFinite(Number(text)) ? Number(text) : null),
    onPreview: value => steps.push(value),
    onCommit: () => steps.push('commit'),
    onCancel: () => steps.push('cancel'),
  });
  return <NumberField aria-label="宽" {...fieldPropsOf(width)} />;
}

test('a number is committed by Enter, a press elsewhere or the field going away, and cancelled by Escape', async () => {
  const steps: unknown[] = [];
  const press = vi.fn();
  const view = await render(
    <>
      <Width steps={steps} />
      <button type="button" onClick={press}>
        别处
      </button>
    </>,
  );
  async function type(keys: string) {
    await page.getByLabelText('宽').click();
    await userEvent.keyboard(keys);
  }
  await type('4*3{Enter}');
  await type('5{Escape}');
  await type('6');
  // The same mock hears the press on the document and the click on the button. It stays uncalled
  // only if the press that commits 6 is stopped before it reaches the document, and no click
  // follows.
  document.addEventListener('pointerdown', press, { capture: true, once: true });
  await page.getByText('别处').click({ force: true });
  expect(press).not.toHaveBeenCalled();
  await type('7');
  await view.unmount();
  // `4*3` previews 4, then nothing, then 12. `parse` alone turns that text down, so the product
  // has to be worked out before it is called. Each way of leaving adds exactly one ending.
  expect(steps).toEqual([4, 12, 'commit', 5, 'cancel', 6, 'commit', 7, 'commit']);
});

function Color({ onEnd }: { onEnd: (value: string) => void }) {
  const [value, setValue] = useState('808080');
  return <ColorField side="bottom" value={value} onChange={setValue} onChangeEnd={onEnd} />;
}

test('a grey keeps the hue that was chosen for it, and a drag ends once', async () => {
  const onEnd = vi.fn();
  await render(<Color onEnd={onEnd} />);
  await page.getByLabelText('选择颜色').click();
  // The click lands in the middle of the slider, which is cyan. The grey's hex value is the same
  // under any hue, so no end of a change is expected yet.
  await page.getByLabelText('色相').click();
  expect(onEnd).not.toHaveBeenCalled();
  await userEvent.dragAndDrop(
    page.getByLabelText('饱和度与明度'),
    page.elementLocator(document.documentElement),
    {
      targetPosition: { x: innerWidth - 2, y: 1 },
    },
  );
  // Dragging to the top right gives full saturation and brightness of the kept hue, near `00ffff`.
  // The dots leave room for the pixel the pointer lands on, and the single entry shows that the
  // drag ended once.
  expect(onEnd.mock.calls).toEqual([[expect.stringMatching(/^00f.f.$/)]]);
});

/**
 * The menu is a React child of the option, so its events bubble to the option's handlers. That is
 * what could disturb the selection.
 */
function Item({ id }: { id: string }) {
  const { open, ...menu } = usePointerMenu();
  return (
    <div
      {...useSelectableItem(id).itemProps}
      role="option"
      tabIndex={-1}
      style={{ width: 50, height: 30 }}
      onContextMenu={open}
    >
      {id}
      <PointerMenu {...menu} items={[{ key: 'copy', label: '复制' }]} />
    </div>
  );
}

test('a rubber band selects, and an item menu leaves the selection alone', async () => {
  const ids = ['a', 'b', 'c'];
  await render(
    <SelectableList orderedIds={ids}>
      {ids.map(id => (
        <Item key={id} id={id} />
      ))}
    </SelectableList>,
  );
  const list = page.getByRole('listbox');
  const selected = () =>
    page
      .getByRole('option', { selected: true })
      .elements()
      .map(({ textContent }) => textContent);
  // The drag starts right of the 50 px wide items and covers y 5 to 45. With rows of 30 px it
  // meets a (0 to 30) and b (30 to 60), but not c.
  await userEvent.dragAndDrop(list, list, {
    sourcePosition: { x: 120, y: 5 },
    targetPosition: { x: 20, y: 45 },
  });
  await page.getByRole('option', { name: 'a' }).click({ button: 'right' });
  await page.getByRole('menuitem').click();
  expect(selected()).toEqual(['a', 'b']);
  await list.click({ position: { x: 120, y: 5 } });
  expect(selected()).toEqual([]);
});

test('toasts stack, replace by id, and are drawn inside what fills the screen', async () => {
  // Timers set with `setTimeout` stand still, so none of them can take a toast away before the
  // text is checked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await render(
    <div data-testid="stage">
      <button type="button" onClick={({ currentTarget }) => currentTarget.parentElement?.requestFullscreen()}>
        全屏
      </button>
      <ToastStack />
    </div>,
  );
  toast.error('一', { id: 'same' });
  toast.error('二', { id: 'same', description: '原因' });
  // The loading toast and its success share an id, so `…` is replaced by `3 个`. Likewise 二 has
  // taken the place of 一 above, which leaves two toasts.
  await toast.promise(Promise.resolve(3), { loading: '…', success: count => `${count} 个`, error: '失败' });
  await page.getByText('全屏').click();
  await expect.element(page.getByTestId('stage')).toHaveTextContent('全屏二原因3 个');
  await document.exitFullscreen();
  vi.useRealTimers();
});
