import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createLayerHistoryStore } from './history';
import { createLayerRecord, type Layer, type LayerStack, normalizeTextLayerStyle } from './records';
import { markRepainting } from './repainting';
import {
  addLayer,
  closeStack,
  insertLayerAfter,
  patchLayer,
  pushRepaintVersion,
  redrawVersion,
  removeLayer,
  showVersion,
  versionsOf,
} from './stack';

const layer = (id: string, fields = {}) => ({
  ...createLayerRecord({ name: id, image: `${id}.png`, origin: 'ai-split', ...fields }),
  id,
});
const stack = (layers = [layer('a'), layer('b')], fields: Partial<LayerStack> = {}): LayerStack => ({
  version: 1,
  source: { image: 'source.png', width: 100, height: 100 },
  layers,
  status: 'ready',
  ...fields,
});
const idsOf = ({ layers }: LayerStack) => layers.map(({ id }) => id);

it('records hold only what says something', () => {
  const record = createLayerRecord({
    name: '字',
    image: 'a.png',
    origin: 'upload',
    rotation: 0,
    description: '',
    failedReason: 'x',
  });
  expect(record).toEqual({
    id: record.id,
    name: '字',
    image: 'a.png',
    origin: 'upload',
    visible: true,
    x: 0,
    y: 0,
    w: 1,
    h: 1,
  });
  expect(normalizeTextLayerStyle({ lineHeight: -1, strokeWidth: -2 })).toMatchObject({
    lineHeight: 1.3,
    strokeWidth: 0,
  });
});

it('layers find their places, and unknown ones change nothing', () => {
  const given = stack();
  expect(idsOf(addLayer(given, layer('c')))).toEqual(['a', 'b', 'c']);
  expect(idsOf(addLayer(given, layer('c', { origin: 'ai-background' })))).toEqual(['c', 'a', 'b']);
  expect(idsOf(insertLayerAfter(given, 'a', layer('c')))).toEqual(['a', 'c', 'b']);
  expect([
    patchLayer(given, 'x', { name: '' }),
    removeLayer(given, 'x'),
    patchLayer(given, 'a', { name: 'a' }),
  ]).toEqual([given, given, given]);
});

it('the first repaint keeps the bitmap that it replaces', () => {
  const once = pushRepaintVersion(stack(), 'a', { image: '2.png', prompt: '换成红色', kind: 'recolor' });
  const twice = pushRepaintVersion(once, 'a', { image: '3.png', prompt: '变大', kind: 'repaint' });
  expect(twice.layers[0]?.repaintHistory?.map(({ image }) => image)).toEqual(['a.png', '2.png', '3.png']);
});

it('an earlier bitmap comes back where and as large as it was, also after the layer has been moved and resized', () => {
  const frame = { x: 0.2, y: 0.4, w: 0.6, h: 0.1 };
  const wide = { x: 0.1, y: 0.4, w: 0.8, h: 0.05 };
  const longer = { image: '2.png', prompt: '更长的标题', kind: 'retext' as const, frame: wide };
  const edited = patchLayer(pushRepaintVersion(stack([layer('a', frame)]), 'a', longer), 'a', wide);
  const originalOf = ({ layers: [shown] }: LayerStack) => shown && versionsOf(shown)[0]?.frame;
  expect(originalOf(edited)).toEqual(frame);
  const half = patchLayer(edited, 'a', { x: 0.1, y: 0.1, w: 0.4, h: 0.025 });
  expect(originalOf(half)).toEqual({ x: expect.closeTo(0.15), y: 0.1, w: expect.closeTo(0.3), h: 0.05 });
});

it('a bitmap that a model has drawn as it was shown leaves the earlier one its turn and transparency', () => {
  const turned = stack([layer('a', { rotation: 30, opacity: 0.5 })]);
  const version = { image: '2.png', prompt: '变大', kind: 'repaint' as const, look: {} };
  const drawn = pushRepaintVersion(turned, 'a', version);
  const recoloured = pushRepaintVersion(drawn, 'a', { image: '3.png', prompt: '换成红色', kind: 'recolor' });
  const looks = recoloured.layers[0]?.repaintHistory?.map(({ look }) => look);
  expect(looks).toMatchObject([{ rotation: 30, opacity: 0.5 }, {}, {}]);
});

it('a version comes back as it was left, also when it was mirrored, moved and changed since it was made', () => {
  const frame = { x: 0.2, y: 0.4, w: 0.2, h: 0.1 };
  const noPlace = () => ({ x: 0, y: 0, w: 1, h: 1 });
  const show = (given: LayerStack, index: number) => showVersion(given, 'a', index, noPlace);
  const shown = ({ layers: [top] }: LayerStack) => {
    const { image, rotation, opacity, x, y, w, h } = top as Layer;
    return { image, rotation, opacity, x, y, w, h };
  };
  const version = { image: '2.png', prompt: '变大', kind: 'repaint' as const, look: {} };
  const drawn = pushRepaintVersion(stack([layer('a', frame)]), 'a', version);
  const moved = patchLayer(redrawVersion(drawn, 'a', { image: '2m.png' }), 'a', { x: 0.5, opacity: 0.5 });
  const original = show(moved, 0);
  expect(shown(original)).toEqual({ ...shown(moved), image: 'a.png', opacity: undefined });
  expect(shown(show(original, 1))).toEqual(shown(moved));

  const turned = { image: '2t.png', x: 0.45, y: 0.35, w: 0.1, h: 0.2 };
  const left = show(redrawVersion(moved, 'a', turned), 0);
  expect(shown(left)).toEqual(shown(original));
  expect(shown(show(left, 1))).toMatchObject({ ...turned, opacity: 0.5 });
  expect(show(left, 0)).toBe(left);
});

it.each([
  [stack(), 'ready'],
  [stack(undefined, { errors: ['x'] }), 'partial'],
  [stack([], { errors: ['x'] }), 'error'],
])('a run ends as what came of it', (given, status) => {
  expect(closeStack({ ...given, status: 'splitting', progress: { done: 1, total: 2 } })).not.toHaveProperty(
    'progress',
  );
  expect(closeStack(given).status).toBe(status);
});

describe('the history of layers', () => {
  beforeEach(() => void vi.stubGlobal('window', new EventTarget()));

  it('steps back and forth, and keeps what edits have made', () => {
    const history = createLayerHistoryStore();
    const before = stack();
    const after = pushRepaintVersion(before, 'a', { image: '2.png', prompt: '变大', kind: 'repaint' });
    history.push('node', before);
    expect(history.step('node', 'undo', { ...after, status: 'splitting' })).toBeUndefined();
    const undone = history.step('node', 'undo', after);
    expect(undone?.layers[0]).toMatchObject({
      image: 'a.png',
      repaintHistory: after.layers[0]?.repaintHistory,
    });
    expect(undone && history.step('node', 'redo', undone)).toEqual(after);
    history.push('node', after);
    expect(history.canStep('node', 'redo')).toBe(false);
    history.clear();
    expect(history.canStep('node', 'undo')).toBe(false);
  });

  it('leaves a layer alone that a model is at work on', () => {
    const history = createLayerHistoryStore();
    const [before, other] = [stack(), patchLayer(stack(), 'b', { x: 0.1 })];
    const moved = patchLayer(before, 'a', { x: 0.1 });
    const end = markRepainting('node', 'a');
    history.push('node', before);
    expect(history.step('node', 'undo', moved)).toBeUndefined();
    expect(history.step('node', 'undo', other)).toEqual(before);
    history.push('node', before);
    end();
    expect(history.step('node', 'undo', moved)).toEqual(before);
  });

  it('the words that were recognised since a step stay, as long as the layer shows them', () => {
    const history = createLayerHistoryStore();
    const before = stack();
    const moved = patchLayer(before, 'a', { x: 0.1 });
    const recognised = patchLayer(moved, 'a', { sourceText: '春' });
    const textOfA = (current: LayerStack) => {
      history.push('node', before);
      return history.step('node', 'undo', current)?.layers[0]?.sourceText;
    };
    expect(textOfA(recognised)).toBe('春');
    expect(textOfA(patchLayer(recognised, 'a', { image: '2.png', sourceText: '夏' }))).toBeUndefined();
  });
});
