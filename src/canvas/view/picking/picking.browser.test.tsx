import { group, node } from '@tests/builders/canvas';
import type { NodeProps } from '@xyflow/react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { emptyContent } from '@/canvas/model/documentStore';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasNodeData } from '@/canvas/model/records';
import { CanvasView } from '../flow/CanvasView';
import { GroupNode } from '../groups/GroupNode';
import { focusEditorStore, resetFocusEditor } from '../modes/focusEditor';
import { exitReferencePick, referencePickStore, startReferencePick } from '../modes/referencePick';
import { patchSliceGrid, readSliceGrid } from '../modes/sliceGridStore';
import { FocusPickSpotlight } from './FocusPickSpotlight';
import { ReferencePickLayer } from './ReferencePickLayer';

const onCardClick = vi.fn();

/** The target's card hangs over the node below it. */
function Body({ id }: NodeProps) {
  return (
    id === 'target' && (
      <div className="velmor-node-workbench nodrag">
        <button
          type="button"
          className="nodewb"
          style={{ position: 'absolute', top: 170, width: 100, height: 60 }}
          onClick={onCardClick}
        >
          卡片
        </button>
      </div>
    )
  );
}

const nodeTypes = { UNIVERSAL: Body, group: GroupNode };
const at = (id: string, data: CanvasNodeData, x: number, y: number) =>
  node(id, { name: id, ...data }, { at: [x, y], parentId: 'g', style: { width: 100, height: 100 } });

async function openCanvas() {
  const nodes = [
    group('g', { at: [10, 90] }),
    at('target', { configNode: true }, 0, 0),
    at('猫', { images: ['', 'cat.png'] }, 120, 0),
    at('雨声', { audio: 'rain.mp3' }, 240, 0),
    at('狗', { image: 'dog.png' }, 0, 150),
  ];
  openDocument.change({ ...emptyContent, nodes });
  await render(
    <div style={{ width: 400, height: 500 }}>
      <CanvasView nodeTypes={nodeTypes} fitsAtStart={false}>
        <ReferencePickLayer />
        <FocusPickSpotlight />
      </CanvasView>
    </div>,
  );
}

const zone = (name: string) => page.getByRole('button', { name });
const clickAt = (x: number, y: number) =>
  page.getByRole('application', { name: '画布' }).click({ position: { x, y } });

afterEach(() => {
  exitReferencePick();
  resetFocusEditor();
});

test('clicks connect and disconnect references, and the card stays within reach', async () => {
  await openCanvas();
  selectNodes(['target', '猫']);
  startReferencePick('target');
  await zone('选择 猫').click();
  await zone('该节点不能作为参考').click({ force: true });
  await zone('卡片').click();
  expect(onCardClick).toHaveBeenCalledOnce();
  expect(openDocument.connections).toMatchObject([{ source: '猫', target: 'target' }]);
  await zone('取消参考').click();
  expect(openDocument.connections).toEqual([]);

  await userEvent.keyboard('{Escape}');
  expect(referencePickStore.getState().active).toBe(false);
  startReferencePick('target');
  openDocument.setNodes(nodes => nodes.filter(({ id }) => id !== 'target'));
  await expect.poll(() => referencePickStore.getState().active).toBe(false);
});

test('one click puts a picture into a slice', async () => {
  await openCanvas();
  patchSliceGrid('狗', {
    items: ['s1', 's2'].map(id => ({ id, rect: { x: 0, y: 0, w: 1, h: 1 } })),
  });
  startReferencePick('狗', 's2');
  await zone('用 猫 替换').click();
  expect(readSliceGrid('狗').items.map(({ replaceSrc }) => replaceSrc)).toEqual([undefined, 'cat.png']);
  expect(referencePickStore.getState().active).toBe(false);
});

test('while a region is framed only pictures take the pointer, also in a group', async () => {
  await openCanvas();
  focusEditorStore.setState({ active: true });
  const reached: (string | undefined)[] = [];
  const note = ({ target }: Event) =>
    reached.push((target as Element).closest<HTMLElement>('.react-flow__node')?.dataset.id);
  window.addEventListener('click', note, true);
  onTestFinished(() => window.removeEventListener('click', note, true));
  for (const [x, y] of [
    [180, 140],
    [300, 140],
    [250, 300],
  ] as const)
    await clickAt(x, y);
  expect(reached).toEqual(['猫', undefined, undefined]);
});
