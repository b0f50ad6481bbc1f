import { startGateways } from '@tests/builders/gateways';
import { localReferences } from '@tests/builders/modelRuns';
import { expect, test, vi } from 'vitest';
import type { GenerationParams } from '@/models/contract/generationParams';
import { order } from '../../../tests/builders/paidOrder';
import { generateImage } from './image';

vi.mock('@/models/media/probes', () => import('@tests/builders/mediaProbes'));

const gateways = startGateways();
const edit = (more: Partial<GenerationParams>) =>
  generateImage({
    model: 'gpt-image-2',
    apiKey: gateways.key,
    order,
    prompt: '猫',
    taskType: 'IMG2IMG',
    resolvedImages: localReferences('image', 2),
    ...more,
  });
const lastBody = async () => (await gateways.tasks()).at(-1)?.body as { size?: string; image?: unknown[] };

test('an edit whose ratio is left open keeps the shape of its picture at every size', async () => {
  await edit({ imageSize: '2K', aspectRatio: 'auto' });
  expect((await lastBody()).size).toBe('2048x1152');
  await edit({ imageSize: '1K', aspectRatio: 'auto' });
  expect((await lastBody()).size).toBe('auto');
});

test('several pictures reach a service that takes them as a list only, and one that knows none', async () => {
  for (const model of ['gpt-image-2[o]', 'gpt-image-2']) {
    await edit({ model, imageSize: '1K' });
    expect((await lastBody()).image).toHaveLength(2);
  }
});
