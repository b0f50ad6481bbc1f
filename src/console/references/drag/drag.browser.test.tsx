import { openConsole, select, shown } from '@tests/builders/openConsole';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ReferenceRow } from '../strip/ReferenceRow';
import { ReferenceDragContext } from './ReferenceDragContext';

test('a reference that is dropped between two others, or past the last one, goes there', async () => {
  await page.viewport(900, 500);
  openConsole(undefined, 'parlo-banana-2-lp');
  select('a', 'b', 'c');
  await render(
    <ReferenceDragContext>
      <ReferenceRow dockedLeft={false} />
    </ReferenceDragContext>,
  );
  const strip = page.getByRole('list', { name: '参考素材' });
  const places = () => [...strip.element().children].map(each => each.getBoundingClientRect());
  await expect.poll(places).toHaveLength(3);
  const { left } = strip.element().getBoundingClientRect();
  const [first, second, third] = places();
  if (!first || !second || !third) throw new Error('Three are shown.');
  async function drop(from: number, x: number) {
    await userEvent.dragAndDrop(page.getByRole('listitem').nth(from), strip, {
      sourcePosition: { x: 20, y: 20 },
      targetPosition: { x: x - left, y: 25 },
      steps: 5,
    });
    return shown().active.join('');
  }
  expect(await drop(2, first.right + 3)).toBe('acb');
  expect(await drop(0, third.right + 60)).toBe('cba');
  expect(await drop(0, second.right + 3)).toBe('bca');
});
