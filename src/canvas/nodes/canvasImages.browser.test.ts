/*
 * Checks which pictures a canvas offers, and that the list stays the same object when nodes merely
 * move.
 */
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { getVisibleCanvasImages } from './canvasImages';

test('workbenches are offered each picture under its own address, but no cover and no draft', () => {
  // The blank entry of the first node is left out but keeps its number, so '/b.png' is offered as
  // 3.
  const nodes = [
    node('run', { name: '海', images: ['/a%.png', '', '/b.png'], thumbnail: 'data:last' }),
    node('one', { image: 'file:///C:/a%20b.png', thumbnail: 'data:small' }),
    node('film', { image: '/cover.png', video: '/film.mp4' }),
    node('draft', { image: '/c.png', retouchDraftOf: 'one' }, { hidden: true }),
  ];
  installCanvas({ nodes });
  const offered = getVisibleCanvasImages();
  expect(offered).toMatchObject([
    { id: 'run-images-0', url: 'asset:///a%25.png', displayName: '海 - 1' },
    { id: 'run-images-2', url: 'asset:///b.png', displayName: '海 - 3' },
    { id: 'one-image', url: 'data:small' },
  ]);
  // These are new nodes in a new array, so the list is worked out again; `toBe` passes because an
  // equal result gives way to the earlier one.
  installCanvas({ nodes: nodes.map(moved => ({ ...moved, position: { x: 9, y: 9 } })) });
  expect(getVisibleCanvasImages()).toBe(offered);
});
