/*
 * Runs whole nodes through preparation with a mocked `persist`, then compares what would be stored
 * with what the live canvas gets. Several tests depend on object identity: an unchanged node or
 * list must come back as the same object, since that is how preparation tells whether anything
 * changed. The last test covers the marks for missing files without preparing anything.
 */
import { connect, node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import { applyMediaPresence } from './mediaPresence';
import { applyMediaWriteback } from './mediaWriteback';
import { prepareProjectForSave } from './prepareProject';

const picture = 'data:image/png;base64,AQID';
const file = (name: string) => ({
  assetUrl: `asset:///${name}.png`,
  filePath: `/${name}.png`,
  hash: name,
  mimeType: 'image/png',
  size: 3,
  assetId: `id-${name}`,
});
const persist = vi.fn(async () => file('a'));
const prepare = (nodes: CanvasNode[], connections = [connect('a', 'b')]) =>
  prepareProjectForSave({ nodes, connections }, persist);

test('embedded media become files, prompts stay what the user wrote', async () => {
  // Three fields hold the same data URL, yet the count is 1, because files are kept by data URL.
  const given = node('a', { image: picture, images: [picture], cutFrom: picture, prompt: picture });
  const prepared = await prepare([given]);
  expect(prepared).toMatchObject({ changed: true, migratedMediaCount: 1 });
  expect(prepared.nodes[0]?.data).toMatchObject({
    image: 'asset:///a.png',
    images: ['asset:///a.png'],
    cutFrom: 'asset:///a.png',
    prompt: picture,
    localFilePath: '/a.png',
    hash: 'a',
    assetId: 'id-a',
    originality: { origin: 'external', ledgerKey: 'n:a' },
  });
  // The live node must end up with the same data as the stored one, or canvas and project would
  // differ after a save.
  const [live] = applyMediaWriteback([given], prepared.base64ToPersistedMedia);
  expect(live?.data).toEqual(prepared.nodes[0]?.data);
});

test('what was prepared once needs no second change', async () => {
  // Index 2 points at an entry that is dropped. One address lies before it, so its place would be
  // 1, which is clamped to 0, the last index of the single picture kept.
  const odd = {
    ...node('a', {
      image: 'https://x/a.png',
      images: ['https://x/a.png', '', 'blob:x'],
      selectedImageIndex: 2,
      remoteGenerating: true,
      when: new Date(0),
      open: () => {},
      slots: [1, () => {}, 3],
      file: new Blob(['x']),
      foldedInto: 'b',
    }),
    hidden: true,
    selected: true,
    measured: { width: 1, height: 1 },
  };
  const first = await prepare([odd], [{ ...connect('a', 'b'), selected: true }]);
  expect(first.changed).toBe(true);
  expect(first.nodes[0]).toEqual({
    ...node('a', {
      image: 'https://x/a.png',
      images: ['https://x/a.png'],
      selectedImageIndex: 0,
      when: '1970-01-01T00:00:00.000Z',
      slots: [1, undefined, 3],
      foldedInto: 'b',
      originality: { origin: 'external', kind: 'image', channel: 'upload', ledgerKey: 'n:a' },
    }),
  });
  expect(first.connections).toEqual([connect('a', 'b')]);

  // The clones are new objects that the memory of prepared items doesn't know, so the second pass
  // really cleans them again.
  const stored = structuredClone({ nodes: first.nodes, connections: first.connections });
  const second = await prepare(stored.nodes, stored.connections);
  expect(second.changed).toBe(false);
  expect(second.nodes[0]).toBe(stored.nodes[0]);
});

test('each result of a running node keeps its place', async () => {
  const { nodes } = await prepare([
    node('a', { status: 'loading', images: ['', 'https://x/1.png', undefined as unknown as string] }),
  ]);
  expect(nodes[0]?.data.images).toEqual(['', 'https://x/1.png', '']);
});

test('a medium that finds no place stays in the node and is tried again', async () => {
  // The failed node is not remembered as prepared, so the same object is tried again by the second
  // call.
  persist.mockRejectedValueOnce(new Error('disk full'));
  const given = [node('a', { image: picture })];
  expect((await prepare(given)).nodes[0]?.data.image).toBe(picture);
  expect((await prepare(given)).nodes[0]?.data.image).toBe('asset:///a.png');
});

test('what lies too deep is left out', async () => {
  let deep: Record<string, unknown> = { last: true };
  for (let depth = 0; depth < 40; depth++) deep = { deep };
  const { nodes } = await prepare([node('a', deep)]);
  expect(JSON.stringify(nodes[0]?.data)).not.toContain('last');
});

test('files that are gone mark their nodes until they are back', () => {
  const [video, thumbnail] = ['asset:///v.mp4', 'asset:///t.jpg'];
  // Losing only the thumbnail drops it but leaves the second node unmarked, as its image is still
  // there.
  const nodes = [node('a', { video }), node('b', { image: 'asset:///i.png', thumbnail })];
  const marked = applyMediaPresence(nodes, new Set([video, thumbnail]));
  expect(marked.map(({ data }) => [data.mediaMissing, data.thumbnail])).toEqual([
    [true, undefined],
    [undefined, undefined],
  ]);
  // An undetermined file keeps an existing mark, and the list itself comes back.
  expect(applyMediaPresence(marked, new Set(), new Set([video]))).toBe(marked);
  expect(applyMediaPresence(marked, new Set())[0]).toEqual(nodes[0]);
});
