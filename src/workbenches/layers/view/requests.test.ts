import { expect, it } from 'vitest';
import { createLayerRecord } from '../stack/records';
import { findBoxedLayer } from './requests';

const layer = (name: string, x: number, more = {}) =>
  createLayerRecord({ name, image: 'a.png', origin: 'ai-split', x, y: 0, w: 0.5, h: 1, ...more });

const box = [0.1, 0.2, 0.4, 0.6] as const;

it('means the topmost layer under most of the box, in its own fractions', () => {
  const stack = { layers: [layer('下', 0), layer('上', 0.05), layer('旁', 0.3)] };
  const found = findBoxedLayer(stack, box);
  expect(found?.layer.name).toBe('上');
  expect(found?.bbox.map(side => Number(side.toFixed(3)))).toEqual([0.1, 0.2, 0.7, 0.6]);
});

it.each([
  ['the background', { origin: 'ai-background' }],
  ['a turned layer', { rotation: 10 }],
  ['a hidden one', { visible: false }],
  ['one that covers less', { x: 0.25 }],
])('never means %s', (_, more) => {
  expect(findBoxedLayer({ layers: [layer('层', 0, more)] }, box)).toBeUndefined();
});
