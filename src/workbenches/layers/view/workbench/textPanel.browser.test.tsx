import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { act, useState } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installCanvas } from '@/canvas/model/openHistory';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { layerStackOf } from '../../stack/changeLayers';
import { createLayerRecord, normalizeTextLayerStyle, type TextLayerStyle } from '../../stack/records';
import { patchLayer } from '../../stack/stack';
import { setLayerRect } from '../actions/arrange';
import { layersOfNode } from '../holder';
import { savePsd } from '../psd/savePsd';
import { selectLayer } from '../selection';
import { createLayerDraft } from './draft';
import { LayerTextPanel } from './LayerTextPanel';
import { LayerWorkbench } from './LayerWorkbench';
import { changeText, convertToText, revertText } from './textLayers';
import { drawText, measureText } from './textLayout';

vi.mock('../psd/savePsd');

const drawn: Partial<TextLayerStyle>[] = [];
let land = (_: TextLayerStyle, _isWorking = false) => {};

function Workbench() {
  const [{ text, isWorking }, setState] = useState({
    text: normalizeTextLayerStyle({ content: '' }),
    isWorking: true,
  });
  land = (text, isWorking = false) => setState({ text, isWorking });
  const layer = { ...createLayerRecord({ name: '字', image: 'a', origin: 'ai-split' }), text };
  const others = { onConvert() {}, onCommit() {}, onRevert() {} };
  return <LayerTextPanel {...{ layer, isWorking }} onChange={changes => drawn.push(changes)} {...others} />;
}

test('what is typed stays while the layer still gets what was typed before', async () => {
  await render(<Workbench />);
  const words = page.getByLabelText('文本内容');
  await userEvent.type(words, 'summer');
  await vi.waitFor(() => expect(drawn.at(-1)?.content).toBe('summer'), 10_000);
  await userEvent.type(words, ' sa');
  await act(() => land(normalizeTextLayerStyle({ content: 'summer' }), true));
  await userEvent.type(words, 'le');
  await expect.element(words).toHaveValue('summer sale');

  const size = page.getByLabelText('字号');
  await userEvent.fill(size, '');
  await userEvent.type(size, '120');
  await vi.waitFor(
    () => expect(drawn.at(-1)).toMatchObject({ content: 'summer sale', fontSize: 120 }),
    10_000,
  );
  // What undo brings back shows.
  await act(() => land(normalizeTextLayerStyle(drawn.at(-1))));
  await act(() => land(normalizeTextLayerStyle({ content: 'summer' })));
  await expect.element(words).toHaveValue('summer');
});

/** A node with one text layer. */
function openPoster() {
  const desktop = enterDesktop({
    saveAssetFile: async () => ({ success: true as const, path: '/root/text.png' }),
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
  });
  onTestFinished(desktop.leave);
  const text = normalizeTextLayerStyle({ content: '夏' });
  const layer = { ...createLayerRecord({ name: '字', image: 'asset://a.png', origin: 'ai-split' }), text };
  const source = { image: 'asset://a.png', width: 400, height: 300 };
  const layerStack = { version: 1, status: 'ready', layers: [layer], source };
  installCanvas({ nodes: [node('poster', { nodeKind: 'layers', layerStack })] });
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  return layer;
}

test('a text that is moved or resized while its new words are drawn stays as it was put', async () => {
  const { id, text } = openPoster();
  const draft = createLayerDraft('poster');
  changeText(draft, id, { content: '冬' });
  await draft.whenWhole();
  changeText(draft, id, { content: '秋' });
  const { w = 0, h = 0 } = draft.read()?.layers[0] ?? {};
  const put = { x: 0.2, y: 0.3, w: w / 2, h: h / 2 };
  setLayerRect(draft, id, put);
  await draft.whenWhole();
  const fontSize = text.fontSize / 2;
  // Its frame is a whole number of pixels.
  const frame = { x: expect.closeTo(put.x), y: put.y, w: expect.closeTo(put.w), h: expect.closeTo(put.h) };
  expect(draft.read()?.layers[0]).toMatchObject({ ...frame, text: { content: '秋', fontSize } });
});

test('a text that grows while it is dragged keeps its shape', async () => {
  const { id, text, ...from } = openPoster();
  const draft = createLayerDraft('poster');
  const layerNow = () => draft.read()?.layers[0] ?? from;
  setLayerRect(draft, id, { x: 0.2, y: 0.3, w: 0.2, h: 0.2 });
  const start = layerNow();
  changeText(draft, id, { content: '秋天来了，海边见\n秋' });
  await draft.whenWhole();
  const grown = layerNow();
  expect(grown.w).toBeGreaterThan(start.w);

  setLayerRect(draft, id, { ...start, x: 0.4 }, start);
  expect(layerNow()).toMatchObject({ w: grown.w, h: grown.h });
  expect(layerNow().x).toBeCloseTo(grown.x + 0.2, 5);

  const moved = layerNow();
  setLayerRect(draft, id, { x: 0.4, y: 0.3, w: 0.1, h: 0.1 }, { ...start, x: 0.4 });
  expect(layerNow().w).toBeCloseTo(moved.w / 2, 5);
  expect(layerNow().h).toBeCloseTo(moved.h / 2, 5);
});

test('who writes on in a text that was resized meanwhile writes in its new size', async () => {
  const { id, w, h } = openPoster();
  selectLayer('poster', id);
  await render(<LayerWorkbench request={{ nodeId: 'poster' }} onClose={() => {}} />);
  const [words, size] = [page.getByLabelText('文本内容'), page.getByLabelText('字号')];
  const before = Number((size.element() as HTMLInputElement).value);
  await userEvent.type(words, '天');
  setLayerRect(layersOfNode('poster'), id, { x: 0.2, y: 0.3, w: w / 2, h: h / 2 });
  await expect.element(size, { timeout: 10_000 }).toHaveValue(before / 2);
  await userEvent.type(words, '到');
  await expect.element(size).toHaveValue(before / 2);
});

test('undo in the field of the size takes back all that the size has changed', async () => {
  const layer = openPoster();
  selectLayer('poster', layer.id);
  await render(<LayerWorkbench request={{ nodeId: 'poster' }} onClose={() => {}} />);
  const size = page.getByLabelText('字号');
  const undo = page.getByRole('button', { name: '撤销' });
  await userEvent.fill(size, '400');
  await userEvent.keyboard('{Enter}');
  await expect.element(undo).toBeEnabled();
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(size, { timeout: 10_000 }).toHaveValue(layer.text.fontSize);
  await expect.element(undo).toBeDisabled();
  // What is no size yet has an undo of its own.
  await userEvent.keyboard('{Control>}a{/Control}1');
  await expect.element(size).toHaveValue(1);
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(size).toHaveValue(layer.text.fontSize);
});

test.each([{}, { rotation: 90 }])('a text is as large as its words, and grows downwards: %j', async look => {
  const { id, text } = openPoster();
  const draft = createLayerDraft('poster');
  draft.change(stack => patchLayer(stack, id, { x: 0.2, y: 0.01, w: 0.5, h: 0.2, ...look }));
  /** In pixels. Down is to the left in a text that stands on its side. */
  const frameNow = () => {
    const { x = 0, y = 0, w = 0, h = 0 } = draft.read()?.layers[0] ?? {};
    const [middle, centre, height] = [(x + w / 2) * 400, (y + h / 2) * 300, h * 300];
    return { top: 'rotation' in look ? middle + height / 2 : centre - height / 2, height };
  };
  const { top } = frameNow();
  const changes = [
    { content: '夏\n天' },
    { fontSize: 96 },
    { lineHeight: 2 },
    { content: '夏\n天\n到' },
    { content: '' },
    { content: '夏' },
  ];
  for (const change of changes) {
    changeText(draft, id, change);
    await draft.whenWhole();
    const { content, fontSize, lineHeight } = draft.read()?.layers[0]?.text ?? text;
    expect({ content, fontSize, lineHeight }).toMatchObject(change);
    const height = Math.ceil(content.split('\n').length * fontSize * lineHeight);
    expect(frameNow()).toEqual({ top: expect.closeTo(top, 3), height: expect.closeTo(height, 3) });
  }
});

test.each(['left', 'center', 'right'] as const)(
  'letters that reach beyond their width are whole: %s',
  align => {
    const style = normalizeTextLayerStyle({
      content: 'jof',
      fontFamily: 'serif',
      fontSize: 100,
      bold: true,
      align,
    });
    const { width, height } = measureText(style);
    const context = new OffscreenCanvas(width, height).getContext('2d');
    if (context) drawText(context, style);
    for (const x of [0, width - 1])
      expect(context?.getImageData(x, 0, 1, height).data.some(value => value > 0)).toBe(false);
  },
);

test('a bitmap that comes back lies where it was, however its words were written meanwhile', async () => {
  const { id } = openPoster();
  const draft = createLayerDraft('poster');
  const frame = { x: 0.2, y: 0.1, w: 0.5, h: 0.1 };
  draft.change(stack => patchLayer(stack, id, { ...frame, text: undefined, sourceText: '夏' }));
  convertToText(draft, id);
  await draft.whenWhole();
  for (const change of [{ align: 'left' as const }, { content: '夏天到了' }]) {
    changeText(draft, id, change);
    await draft.whenWhole();
  }
  expect(draft.read()?.layers[0]?.text).toMatchObject({ align: 'left', content: '夏天到了' });
  revertText(draft, id);
  expect(draft.read()?.layers[0]).toMatchObject({ ...frame, image: 'asset://a.png' });
  expect(draft.read()?.layers[0]?.text).toBeUndefined();
  // Texts of earlier versions know only its size.
  const text = normalizeTextLayerStyle({ originalImage: 'asset://b.png', originalSize: { w: 0.3, h: 0.1 } });
  draft.change(stack => patchLayer(stack, id, { text }));
  revertText(draft, id);
  const { x, w, image } = draft.read()?.layers[0] ?? {};
  expect([x, w, image]).toEqual([expect.closeTo(0.3), 0.3, 'asset://b.png']);
});

test('a word that was typed a moment ago can be undone, is in the PSD, is asked about on closing, and reaches the node', async () => {
  const layer = openPoster();
  selectLayer('poster', layer.id);
  const onClose = vi.fn();
  await render(
    <>
      <GlobalConfirmHost />
      <LayerWorkbench request={{ nodeId: 'poster' }} onClose={onClose} />
    </>,
  );
  const words = page.getByLabelText('文本内容');
  await userEvent.type(words, '季');
  await userEvent.click(page.getByRole('button', { name: '撤销' }));
  await expect.element(words, { timeout: 10_000 }).toHaveValue('夏');

  await userEvent.type(words, '天');
  await userEvent.click(page.getByRole('button', { name: '导出 PSD' }));
  await vi.waitFor(() => expect(savePsd).toHaveBeenCalled(), 10_000);
  expect(vi.mocked(savePsd).mock.lastCall?.[0].layers[0]?.text?.content).toContain('天');

  await userEvent.type(words, '天');
  await userEvent.click(page.getByRole('button', { name: '关闭图层工作台' }));
  await expect.element(page.getByText('把修改应用到节点？')).toBeVisible();
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.click(page.getByRole('button', { name: '放弃修改' }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());

  await userEvent.fill(words, '秋');
  const apply = page.getByRole('button', { name: '应用到节点' });
  expect(apply.element()).toBeEnabled();
  await userEvent.click(apply);
  await vi.waitFor(() => expect(layerStackOf('poster')?.layers[0]?.text?.content).toBe('秋'), 10_000);
});
