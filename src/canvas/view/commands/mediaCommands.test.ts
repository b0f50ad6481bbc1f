import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { downloadNodeMedia } from '@/storage/media/download/downloadMedia';
import { copyImageToClipboard } from './clipboard/copyImage';
import { mediaCommands } from './mediaCommands';

vi.mock('@/storage/media/download/downloadMedia', () => ({ downloadNodeMedia: vi.fn() }));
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

test('the media of a selection are saved one after the other, until a dialog is closed', async () => {
  const film = (id: string) => node(id, { mode: 'VIDEO', video: `asset://${id}` });
  openDocument.change({
    nodes: [film('a'), node('words', { mode: 'TEXT' }), film('b'), film('c'), film('d')],
    selectedNodeIds: ['a', 'words', 'b', 'c'],
  });
  const save = vi.mocked(downloadNodeMedia);
  const download = async (id: string) => {
    save.mockClear();
    await mediaCommands.find(command => command.id === 'download')?.run({ node: openDocument.node(id) });
    return save.mock.calls.map(([address]) => address);
  };
  save.mockResolvedValueOnce('failed').mockResolvedValueOnce('cancelled').mockResolvedValue('saved');
  expect(await download('b')).toEqual(['asset://a', 'asset://b']);
  expect(await download('b')).toEqual(['asset://a', 'asset://b', 'asset://c']);
  expect(await download('d')).toEqual(['asset://d']);
});
