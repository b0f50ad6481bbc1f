/*
 * Exercises the services behind the cut editor: what the canvas and the library offer it, where a
 * finished export goes, and which films may go in again. Most tests hand in small collaborators,
 * so that one answer can be changed at a time. The last two need more around them, a desktop
 * bridge and an installed canvas with an open project, and take that down again when they finish.
 */
import { group, node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { handleNodeClick } from '@/canvas/view/flow/selecting/clicks';
import { useOpenProject } from '@/projects/open/openProject';
import type { LibraryItem } from '@/storage/library/records';
import { listCanvasMediaItems } from './canvasMedia';
import { pickSavePath, writeDeviceFile } from './cutFiles';
import { type DeliveryCollaborators, deliverCutExport } from './delivery';
import { readLibraryAsset } from './libraryAssets';
import { isFinishedCut, placeCutNode } from './placeCutNode';

test('the canvas offers its finished media, by their originals', () => {
  // Left out are the node still loading, the comic, the group and the hidden node. The card is
  // hidden as well, but is offered because it is folded into another node.
  const items = listCanvasMediaItems([
    node('busy', { video: 'asset://a.mp4', status: 'loading' }),
    node('hidden', { image: 'asset://b.png' }, { hidden: true }),
    node('comic', { image: 'asset://c.png', nodeKind: 'comic' }),
    group('group'),
    node('picture', { image: 'asset://d.png', thumbnail: 'data:small', prompt: '海边的灯塔'.repeat(5) }),
    node('round', { image: 'asset://g.png', nodeKind: 'panorama', prompt: 'Create a seamless 360 view' }),
    node('sound', { audio: 'asset://e.mp3', audioDuration: 12.3456, duration: 20 }),
    node('take', { audio: 'asset://1.mp3', prompt: '海边的灯塔'.repeat(5) }),
    node('second take', { audio: 'asset://2.mp3', prompt: '海边的灯塔'.repeat(5) }),
    node('card', { video: 'asset://f.mp4', foldedInto: 'picture' }, { hidden: true }),
  ]);
  // The prompt of 25 characters is cut to 20, and only the caption shows the cut with an ellipsis.
  // 12.3456 s becomes 12346 ms, so audioDuration goes before duration. The second take gets a
  // number, while the first keeps the plain name although the picture bears it too.
  expect(items).toMatchObject([
    {
      nodeId: 'picture',
      url: 'asset://d.png',
      thumbnailSource: 'data:small',
      name: '海边的灯塔'.repeat(4),
      caption: `${'海边的灯塔'.repeat(4)}…`,
    },
    { nodeId: 'round', name: '720 全景', caption: '720 全景' },
    { nodeId: 'sound', durationMs: 12346 },
    { nodeId: 'take', name: '海边的灯塔'.repeat(4) },
    {
      nodeId: 'second take',
      name: `(2) ${'海边的灯塔'.repeat(4)}`,
      caption: `(2) ${'海边的灯塔'.repeat(4)}…`,
    },
    { nodeId: 'card' },
  ]);
});

test('a library file comes with a name and a type, or with the reason why not', async () => {
  const read = (id: string, blob?: Blob, size?: number) =>
    readLibraryAsset(
      { id },
      {
        getAssets: async () => [{ id: 'a', name: '', type: 'video', url: 'asset://a' } as LibraryItem],
        statSize: async () => size,
        readBytes: async () => blob,
      },
    );
  // Neither the blob nor the address tells a type, so the kind decides: a video becomes mp4. The
  // name falls back to the id.
  expect(await read('a', new Blob(['1']))).toMatchObject({ filename: 'a.mp4', mimeType: 'video/mp4' });
  await expect(read('b')).rejects.toThrow('资产库里没有找到这个素材（id: b）');
  await expect(read('a')).rejects.toThrow('素材读取失败：a（文件可能已被清理）');
  // 2 ** 32 bytes is 4 GB, over the limit of 1.5 GB. There is no blob here either, so this message
  // shows that the size is refused before anything is read.
  await expect(read('a', undefined, 2 ** 32)).rejects.toThrow('超过');
});

/**
 * Asks for both destinations, and each succeeds unless the test replaces its collaborator.
 */
const deliver = (filename: string, mimeType: string, given: Partial<DeliveryCollaborators>) =>
  deliverCutExport(
    { bytes: new ArrayBuffer(1), filename, mimeType, destinations: { canvas: true, devicePath: '/cut' } },
    {
      persistAndSave: async () => ({ url: 'asset://cut' }),
      placeVideoNode() {},
      writeDeviceFile: async () => ({ success: true }),
      // Months count from zero, so this is 7 March, 09:15:02, which the names below end with as
      // 0307-091502.
      now: () => new Date(2026, 2, 7, 9, 15, 2),
      ...given,
    },
  );

// Spaces and dots drop out of the name. A name of punctuation alone leaves nothing, and its part
// is omitted together with the dash. The MIME type chooses between the film's prefix and the
// sound's.
test.each([
  ['片 头.v2.mp4', 'video/mp4', '剪辑成片-片头v2-0307-091502'],
  ['，.mp3', 'audio/mpeg', '剪辑音频-0307-091502'],
])('%s is placed under a name that can be mentioned', async (filename, mimeType, name) => {
  const placeVideoNode = vi.fn();
  await deliver(filename, mimeType, { placeVideoNode });
  expect(placeVideoNode).toHaveBeenCalledWith(expect.objectContaining({ name }));
});

const fail = () => {
  throw new Error('满了');
};

// In each row one collaborator fails, and the other destination must still report success. Saving
// and placing have error codes of their own, and a device failure that gives no reason is called
// unknown.
test.each([
  [
    { persistAndSave: fail },
    { canvas: { errorCode: 'PERSIST_FAILED', warning: '满了' }, device: { ok: true } },
  ],
  [{ placeVideoNode: fail }, { canvas: { errorCode: 'PLACE_FAILED' }, device: { ok: true } }],
  [
    { writeDeviceFile: async () => ({ success: false }) },
    { canvas: { ok: true }, device: { ok: false, warning: '保存到本机失败：未知原因' } },
  ],
])('one destination fails alone: %#', async (given, expected) => {
  expect(await deliver('a.mp4', 'video/mp4', given)).toMatchObject(expected);
});

test('an export is written where the save dialog said, and nowhere else', async () => {
  // Collects what reaches the host, so that a refused path is seen never to have got there.
  const written: string[] = [];
  const desktop = enterDesktop({
    selectSaveFile: async () => '/films/a.mp4',
    writeBinaryFile: async ({ filePath }) => {
      written.push(filePath);
      return { success: true };
    },
  });
  onTestFinished(desktop.leave);
  const buffer = new Blob(['film']);
  await pickSavePath({ filename: 'a', extension: 'mp4' });
  expect(await writeDeviceFile({ filePath: '/home/.profile', buffer })).toMatchObject({ success: false });
  expect(await writeDeviceFile({ filePath: '/films/a.mp4', buffer })).toMatchObject({ success: true });
  expect(written).toEqual(['/films/a.mp4']);
});

test('a finished film goes into the editor again only when the user has selected it', async () => {
  useOpenProject.setState({ project: { id: 'p' } as never });
  onTestFinished(() => useOpenProject.setState({ project: null }));
  installCanvas();
  await placeCutNode('p', { assetUrl: 'asset://a.mp4', name: '成片', kind: 'video' });
  const staysOut = () => isFinishedCut(openDocument.selectedNodeIds);
  // isFinishedCut compares arrays by identity, not by the ids in them.
  expect([openDocument.selectedNodeIds, staysOut()]).toEqual([openDocument.nodeIds, true]);
  // Clearing the selection and choosing the same node again gives equal ids in another array,
  // which counts as the user's choice.
  for (const ids of [[], openDocument.nodeIds]) selectNodes(ids);
  expect(staysOut()).toBe(false);

  await placeCutNode('p', { assetUrl: 'asset://b.mp4', name: '成片', kind: 'video' });
  expect(staysOut()).toBe(true);
  // The film is selected already, so the click leaves the selection as it is. What makes it the
  // user's is the click itself, which placeCutNode.ts listens for.
  handleNodeClick(openDocument.selectedNodeIds[0] ?? '');
  expect(staysOut()).toBe(false);
});
