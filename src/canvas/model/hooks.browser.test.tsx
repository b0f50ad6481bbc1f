import { node } from '@tests/builders/canvas';
import { useEffect } from 'react';
import { expect, it, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { useOpenDocument, useOpenNode } from './hooks';
import { openDocument } from './openDocument';
import { installCanvas, undoRouter } from './openHistory';

const drawn = vi.fn();

function Card({ id }: { id: string }) {
  const card = useOpenNode(id);
  drawn(id);
  return <p>{String(card?.data.name)}</p>;
}

function Canvas() {
  useEffect(() => undoRouter.connect(), []);
  return useOpenDocument('nodeIds').map(id => <Card key={id} id={id} />);
}

it('draws a node again only when that node changed, also when undo changed it', async () => {
  installCanvas({ nodes: [node('a', { name: '甲' }), node('b', { name: '乙' })] });
  const screen = await render(<Canvas />);
  undoRouter.recordCanvasHistory();
  drawn.mockClear();
  openDocument.setNodes(([first, ...others]) => [{ ...first, ...node('a', { name: '丙' }) }, ...others]);
  await expect.element(screen.getByText('丙')).toBeVisible();
  expect(drawn.mock.calls).toEqual([['a']]);

  undoRouter.handleUndo();
  await expect.element(screen.getByText('甲')).toBeVisible();

  sendWindowEvent('orvex_control_history_state', { canUndo: true, canRedo: false });
  expect(undoRouter.availability.canUndo).toBe(true);
  screen.unmount();
  await vi.waitFor(() => expect(undoRouter.availability.canUndo).toBe(false), 10_000);
});
