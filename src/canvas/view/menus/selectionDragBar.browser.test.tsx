import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { emptyContent } from '@/canvas/model/documentStore';
import { openDocument } from '@/canvas/model/openDocument';
import { createListeners } from '@/common/listeners';
import { onWindowEvent } from '@/common/windowEvents';
import { CanvasView } from '../flow/CanvasView';
import { connectViewNeighbours } from '../neighbours';
import { SelectionDragBar } from './SelectionDragBar';

test('编辑 opens the card that a deck was turned to', async () => {
  const open = vi.fn();
  onTestFinished(onWindowEvent('orvex_open_frame_extractor', open));
  let front = 'first';
  const turns = createListeners();
  connectViewNeighbours({ resolveDeckFaceNode: () => front, onDeckTurned: turns.add });
  const nodes = [node('first', { image: 'first.png' }), node('second', { video: 'second.mp4' })];
  openDocument.change({ ...emptyContent, nodes });
  selectNodes(['first']);
  await render(
    <CanvasView nodeTypes={{}} fitsAtStart={false}>
      <SelectionDragBar />
    </CanvasView>,
  );
  const edit = page.getByTitle('打开视频编辑工具');
  await expect.element(page.getByText('已选择')).toBeInTheDocument();
  expect(edit.query()).toBeNull();
  front = 'second';
  turns.call();
  await expect.element(edit).toBeInTheDocument();
  (edit.element() as HTMLElement).click();
  expect(open).toHaveBeenCalledExactlyOnceWith({ nodeId: 'second', videoUrl: 'second.mp4' });
});
