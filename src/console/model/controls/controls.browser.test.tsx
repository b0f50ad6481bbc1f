import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { defaultGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { SunoParamsBar } from '../music/SunoParamsBar';
import { DurationSlider } from '../video/DurationSlider';
import { NumberInput } from './NumberInput';
import { SegmentedPicker } from './SegmentedPicker';

function Wheel() {
  const [value, setValue] = useState('c');
  const options = [...'abcdefgh'].map(name => ({ value: name, label: name, disabled: name === 'd' }));
  return (
    <div style={{ width: 260 }}>
      <SegmentedPicker scroll value={value} options={options} onChange={setValue} />
    </div>
  );
}

test('a wheel chooses what rests in its middle, and passes over what is disabled', async () => {
  await render(<Wheel />);
  const cell = (name: string) => page.getByRole('button', { name, exact: true });
  const strip = cell('c').element().parentElement as HTMLElement;
  const middle = (element: Element) =>
    element.getBoundingClientRect().x + element.getBoundingClientRect().width / 2;
  const offCentre = (name: string) => Math.abs(middle(cell(name).element()) - middle(strip));
  const turn = (deltaY: number) => strip.dispatchEvent(new WheelEvent('wheel', { deltaY, cancelable: true }));
  expect(offCentre('c')).toBeLessThan(1);

  turn(50);
  await expect.poll(() => offCentre('d')).toBeLessThan(1);
  await expect.element(cell('c')).toHaveAttribute('aria-pressed', 'true');
  turn(-140);
  await expect.element(cell('b')).toHaveAttribute('aria-pressed', 'true');
  await cell('下一项').click();
  await cell('下一项').click();
  await expect.element(cell('e')).toHaveAttribute('aria-pressed', 'true');
});

test('the duration goes from option to option', async () => {
  const onChange = vi.fn();
  await render(<DurationSlider options={[5, 10, 15]} value={8} onChange={onChange} />);
  const slider = page.getByRole('slider');
  await slider.click({ position: { x: slider.element().clientWidth - 2, y: 8 } });
  await userEvent.keyboard('{ArrowRight}{Home}');
  expect(onChange.mock.calls.flat()).toEqual([15, 10, 5]);
});

test('the chosen version of a song stays with its mode, and another mode brings its own', async () => {
  const setConfig = vi.fn();
  const config = { ...defaultGenerationConfig, sunoMode: 'inspiration', sunoMv: 'chirp-v5' } as const;
  await render(
    <SunoParamsBar modelId="suno_music" selectedAudioCount={0} config={config} setConfig={setConfig} />,
  );
  await page.getByRole('button', { name: '灵感' }).click();
  await page.getByRole('button', { name: '自定义' }).click();
  expect(setConfig.mock.calls).toEqual([[{ sunoMode: 'custom', sunoMv: 'chirp-v4' }]]);
});

test('a typed number counts before a press elsewhere, also one that leaves the focus in the field', async () => {
  const onCommit = vi.fn();
  await render(<NumberInput value={1024} onCommit={onCommit} />);
  await page.getByRole('spinbutton').fill('2048');
  expect(onCommit).not.toHaveBeenCalled();
  document.body.dispatchEvent(new PointerEvent('pointerdown'));
  expect(onCommit).toHaveBeenCalledWith('2048');
});

test.each([
  ['shows its former value again', undefined, []],
  ['counts where a placeholder says what it means', '从结尾续写', ['']],
])('an emptied number %s', async (_, placeholder, expected) => {
  const onCommit = vi.fn();
  await render(<NumberInput value={8} placeholder={placeholder} onCommit={onCommit} />);
  const field = page.getByRole('spinbutton');
  await field.fill('');
  document.body.dispatchEvent(new PointerEvent('pointerdown'));
  await expect.element(field).toHaveValue(8);
  expect(onCommit.mock.calls.flat()).toEqual(expected);
});
