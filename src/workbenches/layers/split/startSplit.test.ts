import { node } from '@tests/builders/canvas';
import { expect, it, vi } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { startLayerSplit } from './startSplit';

vi.mock('./channel', () => ({ chooseLayerSplitChannel: () => ({ modelId: 'm' }) }));
vi.mock('@/storage/assets/persistMedia', () => ({ persistLibraryMedia: vi.fn(() => new Promise(() => {})) }));
vi.mock('@/generation/results/mediaUrls', () => ({ measureNodeImage: vi.fn() }));

it('a second press while the picture is still being read orders nothing', () => {
  installCanvas({ nodes: [node('photo')] });
  const request = { nodeId: 'photo', imageUrl: 'https://result.test/large.png' };
  void startLayerSplit(request);
  void startLayerSplit(request);
  expect(persistLibraryMedia).toHaveBeenCalledOnce();
});
