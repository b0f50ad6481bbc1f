import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { neighbours } from '@/generation/neighbours';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { startComposites } from './composites';
import { createLayerRecord, type LayerStack } from './records';

const unreadable = 'https://gateway/never-answers.png';
vi.mock('./drawStack', () => ({
  flattenLayerStack: ({ source }: LayerStack) => (source.image === unreadable ? new Promise(() => {}) : {}),
}));
let drawn = 0;
const persistImageBlob = vi.hoisted(() => vi.fn());
persistImageBlob.mockImplementation(async () => ({ image: `asset://drawn ${++drawn}` }));
vi.mock('@/storage/assets/persistImage', () => ({ persistImageBlob }));
vi.mock('@/storage/media/smallPictures', () => ({ smallPictures: { find() {} } }));

const layers = [createLayerRecord({ name: '人', image: 'asset://a', origin: 'ai-split' })];
const layersNode = (id: string, image: string, layerStack = {}) => {
  const source = { image, width: 8, height: 8 };
  const stack = { version: 1, source, layers, status: 'ready', ...layerStack };
  return node(id, { nodeKind: 'layers', image, layerStack: stack });
};

test('a run waits for its own nodes only, and gets the picture of its node, not that of a copy', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  const original = layersNode('original', 'asset://photo');
  const copy = node('copy', original.data);
  installCanvas({ nodes: [layersNode('stuck', unreadable), original, copy] });
  onTestFinished(startComposites());
  void neighbours.drawPictures(['stuck']);

  const latest = await neighbours.drawPictures(['original', 'photo']);
  const seenBy = ['original', 'copy', 'photo'].map(id => latest('asset://photo', id));
  expect(seenBy).toEqual(['asset://drawn 1', 'asset://photo', 'asset://photo']);
  await neighbours.drawPictures(['copy']);
  expect(openDocument.node('copy')?.data.image).toBe('asset://drawn 2');
});

test('a run gets the layers as they are also when the disk had no room for their picture before', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [layersNode('layers', 'asset://photo')] });
  onTestFinished(startComposites());
  persistImageBlob.mockRejectedValueOnce(new Error('磁盘已满'));
  for (const expected of ['asset://photo', expect.stringContaining('drawn')]) {
    const latest = await neighbours.drawPictures(['layers']);
    expect(latest('asset://photo', 'layers')).toEqual(expected);
  }
});
