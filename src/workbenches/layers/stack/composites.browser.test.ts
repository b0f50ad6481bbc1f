/*
 * Checks real drawing in a browser, with canvases and blobs instead of mocks. The first test looks
 * at the pixels of a single layer; the second follows a change of layers through to the picture
 * that a run receives.
 */
import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { neighbours } from '@/generation/neighbours';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { selectLayer } from '../view/selection';
import { changeLayers } from './changeLayers';
import { startComposites } from './composites';
import { drawOneLayer } from './drawStack';
import { createLayerRecord } from './records';
import { patchLayer } from './stack';

const square = new OffscreenCanvas(4, 4);
// Fills the whole square with opaque black, so any transparency measured later comes from drawing
// the layer.
square.getContext('2d')?.fillRect(0, 0, 4, 4);

test('a layer alone looks as its node shows it, at its own size', async () => {
  const image = URL.createObjectURL(await square.convertToBlob());
  const layer = createLayerRecord({ name: '方块', image, origin: 'ai-split', w: 0.1, h: 0.1 });
  // A layer without rotation or opacity needs no drawing, and its own address is answered.
  expect(await drawOneLayer(layer)).toBe(image);
  const drawn = await drawOneLayer({ ...layer, rotation: 45, opacity: 0.5 });
  const picture = await createImageBitmap(drawn as Blob);
  // The square's diagonal is 4 × √2 ≈ 5.66, which takes 6 pixels. The size follows the picture's
  // own pixels; the layer's width of 0.1 on its node plays no part.
  expect([picture.width, picture.height]).toEqual([6, 6]);
  const context = new OffscreenCanvas(6, 6).getContext('2d');
  context?.drawImage(picture, 0, 0);
  const alphaAt = (x: number, y: number) => context?.getImageData(x, y, 1, 1).data[3];
  // The corner lies outside the turned square and stays clear. The middle has half of 255, about
  // 128; a precision of -1 allows a difference of less than 5.
  expect([alphaAt(0, 0), alphaAt(3, 3)]).toEqual([0, expect.closeTo(128, -1)]);
});

test('a layer that is worked on is drawn once a run needs its picture', async () => {
  const image = URL.createObjectURL(await square.convertToBlob());
  const layer = createLayerRecord({ name: '方块', image, origin: 'ai-split', w: 0.5 });
  const source = { image, width: 8, height: 8 };
  const layerStack = { version: 1, source, layers: [layer], status: 'ready' };
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [node('stack', { nodeKind: 'layers', image: 'asset://old', layerStack })] });
  onTestFinished(startComposites());
  const pictureNow = () => openDocument.node('stack')?.data.image;
  // Waits for the first drawing, so that the address noted next is a drawn one and the later
  // change can be told from it.
  await expect.poll(pictureNow).not.toBe('asset://old');

  const before = pictureNow() as string;
  // The selection makes this the layer being worked on, the case in which the picture must still
  // be brought up to date when a run asks.
  selectLayer('stack', layer.id);
  changeLayers('stack', stack => patchLayer(stack, layer.id, { x: 0.5 }));
  const latest = await neighbours.drawPictures(['stack']);
  expect(pictureNow()).not.toBe(before);
  // The run may still hold the earlier address; the lookup has to lead from it to the picture that
  // the node shows now.
  expect(latest?.(before, 'stack')).toBe(pictureNow());
});
