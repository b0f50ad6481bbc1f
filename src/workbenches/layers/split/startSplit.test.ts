/*
 * Tests the start of a first split: a repeated press is refused, and the new node keeps the mark
 * of who asked for it. The split itself is mocked with a promise that never settles, so each test
 * ends at the order or at the added node.
 */
import { node } from '@tests/builders/canvas';
import { expect, it, onTestFinished, vi } from 'vitest';
import { isUnasked, startUnasked } from '@/canvas/model/commands/unasked';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { sendWindowEvent } from '@/common/windowEvents';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { startLayerSplits } from './start';
import { startLayerSplit } from './startSplit';

vi.mock('./channel', () => ({
  chooseLayerSplitChannel: () => ({ modelId: 'm' }),
  readLayerSplitSize: vi.fn(),
}));
vi.mock('./carryOut', () => ({ carryOutSplit: () => new Promise(() => {}) }));
// Stays pending by default, which holds the first press in its preparing stage while the second
// one arrives.
vi.mock('@/storage/assets/persistMedia', () => ({ persistLibraryMedia: vi.fn(() => new Promise(() => {})) }));
vi.mock('@/generation/results/mediaUrls', () => ({
  measureNodeImage: async () => ({ width: 4, height: 3 }),
}));

const request = { nodeId: 'photo', imageUrl: 'https://result.test/large.png' };

it('a second press while the picture is still being read orders nothing', () => {
  installCanvas({ nodes: [node('photo')] });
  void startLayerSplit(request);
  void startLayerSplit(request);
  expect(persistLibraryMedia).toHaveBeenCalledOnce();
});

it.each([true, false])('the layers come as they were asked for, by the agent: %s', async isAgent => {
  vi.stubGlobal('window', new EventTarget());
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(startLayerSplits());
  // Needs an id of its own in each case, as the preparation for 'photo' in the test above never
  // ends and would refuse this request.
  const nodeId = `photo ${isAgent}`;
  installCanvas({ nodes: [node(nodeId)] });
  vi.mocked(persistLibraryMedia).mockResolvedValueOnce('asset://large.png');
  const added = new Promise(resolve => {
    // Read inside the subscription, because the mark has to hold at the moment the node is added,
    // after the awaited import and picture.
    onTestFinished(openDocument.subscribe('nodeIds', () => resolve(isUnasked())));
  });
  const ask = () => sendWindowEvent('orvex_layer_split_request', { ...request, nodeId });
  if (isAgent) startUnasked(ask);
  else ask();
  expect(await added).toBe(isAgent);
});
