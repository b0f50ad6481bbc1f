import { node } from '@tests/builders/canvas';
import { orderDevice } from '@tests/builders/orderBook';
import { expect, it, onTestFinished, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import type { OrderRun } from '@/orders/run';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { goOnWithLayers } from '../goOn';
import { buildLayerSplitToolkit } from '../split/toolkit';
import { createLayerRecord } from '../stack/records';
import { findPainting, type LayerEdit, workOn } from './layerEdit';
import { layerWork, startLayerEditRun, UselessAnswerError } from './layerWork';
import { bringPicture, layerAnswer } from './orders';

const layer = createLayerRecord({ name: '人', image: 'asset://a.png', origin: 'ai-split' });
const layerStack = {
  version: 1,
  source: { image: 's', width: 9, height: 9 },
  layers: [layer],
  status: 'ready',
};
const layerEdit: LayerEdit = {
  name: '「人」的图层重绘',
  layerId: layer.id,
  kind: 'repaint',
  words: '戴帽子',
  fromImage: layer.image,
  atWork: workOn('node'),
};

it('an edit that fails after it was painted can go on from there, unless its layer has changed', () => {
  const start = { layerStack, layerEdit };
  const painted = { ...start, ...layerWork.merge(start, { step: 'painted', image: 'asset://b.png' }) };
  expect(findPainting(painted, layer, 'repaint')).toBeUndefined();
  const failed = { ...painted, ...layerWork.merge(painted, { step: 'editFailed', keepsPainting: true }) };
  expect(findPainting(failed, layer, 'repaint')?.paintedImage).toBe('asset://b.png');
  expect(findPainting(failed, { ...layer, image: 'asset://c.png' }, 'repaint')).toBeUndefined();
  expect(findPainting(failed, layer, 'retext')).toBeUndefined();
  expect(layerWork.merge(painted, { step: 'editFailed', keepsPainting: false })?.layerEdit).toBeUndefined();
});

it('what was painted for a layer that an undo has taken away brings it back', () => {
  const version = { image: 'asset://b.png', kind: 'repaint' as const, createdAt: 1, prompt: '戴帽子' };
  const outcome = { step: 'edit' as const, layerId: layer.id, version, layer };
  const data = { layerStack: { ...layerStack, layers: [] }, layerEdit };
  expect(layerWork.merge(data, outcome)).toMatchObject({
    layerStack: { layers: [{ id: layer.id, image: 'asset://b.png' }] },
  });
});

it('an edit that goes on already is not called broken by the next look at its node', async () => {
  installCanvas({ nodes: [node('node', { layerStack, layerEdit } as CanvasNodeData)] });
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  onTestFinished(() => useOpenProject.setState({ project: null }));
  const look = goOnWithLayers('node');
  let end = () => {};
  startLayerEditRun('node', layerEdit, {}, () => new Promise(resolve => (end = resolve)));
  await look;
  expect(openDocument.node('node')?.data.layerEdit).not.toHaveProperty('failure');
  end();
});

const toolkitOptions = {
  channel: {
    modelId: 'm',
    apiModelId: 'm',
    apiProvider: 'parlo',
    supportsNativeSplit: true,
    isOwnKey: false,
  },
  nodeId: 'n',
  imageSize: '1K',
  entry: '',
} as const;

it('the same change of the same layer is one order, whatever lies around it by now', async () => {
  const wishes: string[] = [];
  const order = async (_: object, { wish }: { wish: string }) => wishes.push(wish);
  const orders = { order } as unknown as OrderRun;
  const { generateImage } = buildLayerSplitToolkit({ ...toolkitOptions, orders });
  const ask = (surroundings: string, wanted: string) =>
    generateImage({ prompt: `重绘${surroundings}`, picture: new Blob([surroundings]), wanted });
  await ask('a', '戴帽子');
  await ask('b', '戴帽子');
  await ask('b', '换衣服');
  expect(wishes[1]).toBe(wishes[0]);
  expect(wishes[2]).not.toBe(wishes[0]);
});

it('an answer whose pictures are gone is used up: the next try orders anew', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }));
  onTestFinished(() => void vi.unstubAllGlobals());
  const { book } = orderDevice().openPage();
  const { signal } = new AbortController();
  const brought = book.during({ id: 'n' }, { signal }, orders =>
    bringPicture(orders, 'https://cdn.test/a.png'),
  );
  await expect(brought).rejects.toThrow(UselessAnswerError);
});

it('what another account has begun holds up no layers, and pictures that came need no account', async () => {
  onTestFinished(() => removeSetting(settingsKeys.accountId));
  const device = orderDevice();
  const { signal } = new AbortController();
  const killed = device.openPage();
  const send = vi.fn(() => new Promise<never>(() => {}));
  void killed.book.during({ id: 'n' }, { signal }, orders =>
    orders.order(layerAnswer, { wish: 'split', send }),
  );
  await vi.waitFor(() => expect(send).toHaveBeenCalled());
  killed.kill();
  device.account = 'b';
  writeSetting(settingsKeys.accountId, 'b');
  await device.openPage().book.during({ id: 'n' }, { signal, isResumed: true }, async orders => {
    expect(await bringPicture(orders, 'asset:///a.png')).toBe('asset:///a.png');
    const { generateImage, splitNatively } = buildLayerSplitToolkit({ ...toolkitOptions, orders });
    const picture = new Blob(['a']);
    await expect(splitNatively?.({ picture })).rejects.toThrow('账号 a');
    await expect(generateImage({ picture, prompt: '' })).rejects.toThrow('账号 a');
  });
});
