import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { copyImageToClipboard } from './clipboard/copyImage';
import { mediaCommands } from './mediaCommands';

vi.mock('./clipboard/copyImage', () => ({ copyImageToClipboard: vi.fn() }));

test('the picture of layers is copied as they lie now', async () => {
  const layers = (image: string) => node('layers', { nodeKind: 'layers', image, layerStack: {} });
  const now = layers('asset://now');
  openDocument.change({ nodes: () => [layers('asset://old')] });
  const drawPictures = async () => {
    openDocument.change({ nodes: () => [now] });
    return (address: string) => address;
  };
  onTestFinished(connectGenerationNeighbours({ drawPictures }));
  const copy = mediaCommands.find(({ id }) => id === 'copy-image');
  await copy?.run({ node: openDocument.node('layers') });
  expect(copyImageToClipboard).toHaveBeenCalledWith('asset://now');
});
