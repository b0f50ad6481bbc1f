import { expect, it } from 'vitest';
import { createLayerRecord } from '../stack/records';
import { findPainting, type LayerEdit, workOn } from './layerEdit';
import { layerWork } from './layerWork';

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
