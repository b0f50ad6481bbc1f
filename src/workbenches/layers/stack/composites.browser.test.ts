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
import { createLayerRecord } from './records';
import { patchLayer } from './stack';

const square = new OffscreenCanvas(4, 4);
square.getContext('2d')?.fillRect(0, 0, 4, 4);

test('a layer that is worked on is drawn once a run needs its picture', async () => {
  const image = URL.createObjectURL(await square.convertToBlob());
  const layer = createLayerRecord({ name: '方块', image, origin: 'ai-split', w: 0.5 });
  const source = { image, width: 8, height: 8 };
  const layerStack = { version: 1, source, layers: [layer], status: 'ready' };
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [node('stack', { nodeKind: 'layers', image: 'asset://old', layerStack })] });
  onTestFinished(startComposites());
  const pictureNow = () => openDocument.node('stack')?.data.image;
  await expect.poll(pictureNow).not.toBe('asset://old');

  const before = pictureNow() as string;
  selectLayer('stack', layer.id);
  changeLayers('stack', stack => patchLayer(stack, layer.id, { x: 0.5 }));
  const latest = await neighbours.drawPictures(['stack']);
  expect(pictureNow()).not.toBe(before);
  expect(latest?.(before, 'stack')).toBe(pictureNow());
});
