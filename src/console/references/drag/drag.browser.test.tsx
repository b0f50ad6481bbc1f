import { media, openConsole, select, shown } from '@tests/builders/openConsole';
import { expect, test } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ThumbList } from '../../shell/mediaStrip/ThumbList';
import { buildReferenceItem } from '../selection/items';
import { ReferenceRow } from '../strip/ReferenceRow';
import { ReferenceDragContext } from './ReferenceDragContext';

test('a reference that is dropped between two others, or past the last one, goes there', async () => {
  await page.viewport(900, 500);
  openConsole(undefined, 'parlo-banana-2-lp');
  select('a', 'b', 'c');
  const items = media.flatMap(node => buildReferenceItem(node) ?? []);
  await render(
    <ReferenceDragContext>
      <ThumbList items={items} size={56} dragKind="strip" onPick={() => {}} />
      <ReferenceRow dockedLeft={false} />
    </ReferenceDragContext>,
  );
  const strip = page.getByRole('list', { name: '参考素材' });
  const places = () => [...strip.element().children].map(each => each.getBoundingClientRect());
  await expect.poll(places).toHaveLength(3);
  const { left } = strip.element().getBoundingClientRect();
  const [first, second, third] = places();
  if (!first || !second || !third) throw new Error('Three are shown.');
  async function drop(dragged: Locator, x: number) {
    await userEvent.dragAndDrop(dragged, strip, {
      sourcePosition: { x: 20, y: 20 },
      targetPosition: { x: x - left, y: 25 },
      steps: 5,
    });
    return shown().active.join('');
  }
  const reference = (at: number) => strip.getByRole('listitem').nth(at);
  expect(await drop(reference(2), first.right + 3)).toBe('acb');
  expect(await drop(reference(0), third.right + 60)).toBe('cba');
  expect(await drop(reference(0), second.right + 3)).toBe('bca');

  const onCanvas = (at: number) => page.getByRole('listitem').nth(at);
  expect(await drop(onCanvas(1), second.right + 3)).toBe('cba');
  select('a', 'b');
  await expect.poll(places).toHaveLength(2);
  expect(await drop(onCanvas(2), first.right + 3)).toBe('bca');
  select('a', 'b');
  await expect.poll(places).toHaveLength(2);
  expect(await drop(onCanvas(2), second.right + 60)).toBe('bac');
});
