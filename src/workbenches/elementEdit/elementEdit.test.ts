import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import {
  addItem,
  changeElementEdit,
  clearItems,
  type ElementEditItem,
  readElementEditState,
  removeItems,
  stampOf,
  unchangedIds,
  updateItem,
  withoutCarriedOut,
} from './items';
import { inputBox, resolveBrushSelection } from './selection/inputBox';
import { nameAfterSwitch, nameSelection } from './selection/names';
import { interpolateHoleRuns, moveElements } from './sending/moveElements';
import { buildAnnotatedEditPrompt, validateElementEditItems } from './sending/prompts';

const box = { left: 0.1, top: 0.1, width: 0.2, height: 0.2 };
let made = 0;
const item = (change: Partial<ElementEditItem> = {}): ElementEditItem => ({
  id: `ee-${++made}`,
  name: '杯子',
  action: 'modify',
  input: { tool: 'rect', rect: box },
  bbox: box,
  prompt: '换成红酒',
  ...change,
});
const stateOf = (...items: ElementEditItem[]) => readElementEditState({ elementEdit: { rev: 1, items } });

test('a node holds at most five sound items, and each action only what it needs', () => {
  expect(readElementEditState({ elementEdit: 'text' })).toEqual({ rev: 0, items: [] });
  const broken = { ...item(), action: 'resize' };
  expect(readElementEditState({ elementEdit: { rev: '3', items: [broken, item({ id: 'kept' })] } })).toEqual({
    rev: 0,
    items: [expect.objectContaining({ id: 'kept' })],
  });
  const full = stateOf(...Array.from({ length: 5 }, () => item()));
  expect(addItem(full, item())).toBe(full);
  const one = stateOf(item({ id: 'a' }));
  const moved = updateItem(one, 'a', { action: 'move', target: box });
  expect(moved).toMatchObject({ rev: 2, items: [{ action: 'move', target: box }] });
  expect(moved.items[0]).not.toHaveProperty('prompt');
  expect(updateItem(moved, 'a', { action: 'modify' }).items[0]).not.toHaveProperty('target');
  expect(updateItem(one, 'b', { name: '' })).toBe(one);
  expect(removeItems(one, ['b'])).toBe(one);
});

test.each([
  [[], '请先在图上选中至少一处要编辑的内容'],
  [Array(6).fill(item({ referenceImage: 'asset://a' })), '一次最多编辑 5 处，请分两次生成'],
  [Array(4).fill(item({ referenceImage: 'asset://a', prompt: '' })), '一次最多带 3 张参考图，请先去掉几张'],
  [[item(), item({ prompt: ' ' })], '「杯子」还没写要改成什么样'],
  [[item({ action: 'move' })], '「杯子」还没拖到目标位置'],
])('what keeps a run from starting is said', (items, message) => {
  expect(validateElementEditItems(items)).toEqual({ ok: false, message });
});

test('the prompt counts the pictures that are sent, and names the boxes on the photo', () => {
  const { prompt, referenceImages } = buildAnnotatedEditPrompt([
    item({ referenceImage: 'asset://a' }),
    item({ action: 'move', target: box, prompt: ' ' }),
    item({ referenceImage: 'asset://b' }),
  ]);
  expect(referenceImages).toEqual(['asset://a', 'asset://b']);
  expect(prompt).toMatch(/1\. 1 号框里.+第 2 张图.+2\. 「2原」框.+「2新」框.+3\. 3 号框里.+第 3 张图/);
  expect(prompt).not.toContain('补充要求');
});

test('what a result shows is not carried out again, unless its words have changed since', () => {
  const [done, rewritten, open] = [item(), item(), item()];
  const run = { sourceNodeId: 'photo', carriesOut: [done, rewritten].map(stampOf) };
  const state = stateOf(done, { ...rewritten, prompt: '换成白酒' }, open);
  const left = (status: 'success' | 'error', nodeId = 'photo') =>
    withoutCarriedOut(state, nodeId, [node('result', { status, imageToolRun: run })]).items.map(
      ({ id }) => id,
    );
  expect(left('success')).toEqual([rewritten.id, open.id]);
  expect([left('error'), left('success', 'a copy of the photo')]).toEqual(
    Array(2).fill(state.items.map(({ id }) => id)),
  );
  expect(unchangedIds([done, rewritten], state)).toEqual([done.id]);
  // Its picture was taken away again, and the project has been closed meanwhile.
  const [bare] = updateItem(stateOf(item({ id: 'a', referenceImage: 'r' })), 'a', {
    referenceImage: undefined,
  }).items;
  expect(bare && stampOf(bare)).toBe(stampOf(JSON.parse(JSON.stringify(bare))));
});

test('each of several pictures has its own items', () => {
  const images = ['asset://first', 'asset://second'];
  const data = { images, elementEdit: { rev: 1, items: [item({ id: 'old' })] } };
  const onFirst = { ...data, ...changeElementEdit(data, state => addItem(state, item({ id: 'new' }))) };
  const second = { ...onFirst, selectedImageIndex: 1 };
  expect(readElementEditState(second).items).toEqual([]);
  const cleared = { ...second, ...changeElementEdit(second, clearItems), selectedImageIndex: 0 };
  expect(readElementEditState(cleared).items.map(({ id }) => id)).toEqual(['old', 'new']);
});

test('things get names that tell them apart; a typed name stays', () => {
  const person = { box, label: 'person', score: 0.9 };
  const elsewhere = { ...box, left: 0.7 };
  expect(nameSelection(box, [person], [])).toBe('人物');
  expect(nameSelection(box, [person], ['人物'])).toBe('人物 2');
  expect(nameSelection(elsewhere, [person], ['选区 1'])).toBe('选区 2');
  const toPerson = { from: elsewhere, to: box };
  expect(nameAfterSwitch({ name: '选区 2', ...toPerson }, [person], [])).toBe('人物');
  expect(nameAfterSwitch({ name: '妈妈', ...toPerson }, [person], [])).toBe('妈妈');
});

test('a stroke selects what it encloses; one without an inside its box', () => {
  const size = { width: 10, height: 10 };
  const corners = [
    { x: 0.2, y: 0.2 },
    { x: 0.6, y: 0.2 },
    { x: 0.6, y: 0.6 },
    { x: 0.2, y: 0.6 },
  ];
  const { mask, bbox } = resolveBrushSelection(corners, size);
  expect(mask.filter(Boolean)).toHaveLength(16);
  expect(bbox).toEqual({ left: 0.2, top: 0.2, width: 0.4, height: 0.4 });
  const line = resolveBrushSelection(corners.slice(0, 2), size);
  expect(line.bbox).toEqual(inputBox({ tool: 'brush', stroke: corners.slice(0, 2) }));
  expect(line.bbox.height).toBeCloseTo(0.12);
});

test('a moved thing leaves its surroundings behind and stands at its new place', () => {
  const [width, height] = [12, 8];
  const data = new Uint8ClampedArray(width * height * 4);
  const mask = new Uint8Array(width * height);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    const isThing = x >= 1 && x < 5 && y >= 2 && y < 6;
    data.set(isThing ? [200, 0, 0, 255] : [0, 100, 0, 255], at * 4);
    if (isThing) mask[at] = 255;
  }
  const image = { width, height, data };
  const colorAt = ({ data: pixels }: typeof image, x: number, y: number) => [
    ...pixels.slice((y * width + x) * 4, (y * width + x) * 4 + 3),
  ];
  const target = { left: 7 / 12, top: 2 / 8, width: 4 / 12, height: 4 / 8 };
  const { pixels } = moveElements(image, [{ mask, target }]);
  expect([colorAt(pixels, 2, 3), colorAt(pixels, 8, 3)]).toEqual([
    [0, 100, 0],
    [200, 0, 0],
  ]);
  const outside = moveElements(image, [{ mask, target: { ...target, left: 2 } }]);
  expect(colorAt(outside.pixels, 2, 3)).toEqual([0, 100, 0]);
  expect(colorAt(image, 2, 3)).toEqual([200, 0, 0]);

  const line: number[] = [];
  interpolateHoleRuns(
    4,
    at => at < 3,
    () => [255, 0, 0],
    (at, [red]) => (line[at] = red),
  );
  expect(line).toEqual([255, 255, 255]);
});
