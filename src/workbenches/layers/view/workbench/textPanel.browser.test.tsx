import { act, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { createLayerRecord, normalizeTextLayerStyle, type TextLayerStyle } from '../../stack/records';
import { LayerTextPanel } from './LayerTextPanel';

const drawn: TextLayerStyle[] = [];
let land = (_: TextLayerStyle) => {};

function Workbench() {
  const [text, setText] = useState(normalizeTextLayerStyle({ content: '' }));
  land = setText;
  const layer = { ...createLayerRecord({ name: '字', image: 'a', origin: 'ai-split' }), text };
  const others = { onConvert() {}, onCommit() {}, onRevert() {} };
  return <LayerTextPanel layer={layer} onChange={style => drawn.push(style)} {...others} />;
}

test('what is typed stays while the layer still gets what was typed before', async () => {
  await render(<Workbench />);
  const words = page.getByLabelText('文本内容');
  await userEvent.type(words, 'summer');
  await vi.waitFor(() => expect(drawn.at(-1)?.content).toBe('summer'));
  await userEvent.type(words, ' sa');
  await act(() => land({ ...(drawn.at(-1) as TextLayerStyle), content: 'summer' }));
  await userEvent.type(words, 'le');
  await expect.element(words).toHaveValue('summer sale');

  const size = page.getByLabelText('字号');
  await userEvent.fill(size, '');
  await userEvent.type(size, '120');
  await vi.waitFor(() => expect(drawn.at(-1)).toMatchObject({ content: 'summer sale', fontSize: 120 }));
  // What undo brings back shows.
  await act(() => land(drawn.at(-1) as TextLayerStyle));
  await act(() => land(normalizeTextLayerStyle({ content: 'summer' })));
  await expect.element(words).toHaveValue('summer');
});
