import { connect, node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { BlobWriter, TextReader, ZipWriter } from '@zip.js/zip.js';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { CanvasNode } from '@/canvas/model/records';
import { sha256Hex } from '@/common/contentHash';
import { createProjectPackages } from './projectPackages';
import { bundleUriOf, packageFormat } from './records';

let disk: ReturnType<typeof enterDesktopWithDisk>;
beforeEach(() => {
  disk = enterDesktopWithDisk();
});
afterEach(() => disk.leave());

const assets = {
  createOrGetAsset: async (_path: string, hash: string) => ({ assetId: `id-${hash}`, isNew: true }),
};

const packagesOf = (nodes: CanvasNode[] = []) =>
  createProjectPackages({
    assets,
    loadProject: async () => ({
      nodes,
      connections: [connect('a', 'b')],
      projectName: '短片',
      version: '2.0',
      timestamp: 1,
    }),
  });

test('a package opens on an empty installation with the same nodes and the same media', async () => {
  disk.put('/root/images/cat.png', 'cat');
  disk.put('/elsewhere/100%.mp4', 'film');
  const [cat, film] = ['asset:///root/images/cat.png', 'asset:///elsewhere/100%25.mp4'];
  const nodes = [
    node('a', {
      image: cat,
      images: [cat],
      localFilePath: '/root/images/cat.png',
      references: [{ imageUrl: cat }],
      previousResult: { image: cat },
    }),
    node('b', {
      video: film,
      apiRefChannel: 'x',
      apiRefImages: [cat],
      mentionedAssets: [{ assetId: 'f', videoUrl: film }],
      // These only tell where it came from.
      sourceUrl: 'https://example.com/expired.mp4',
      cutFrom: 'asset:///deleted.mp4',
    }),
    node('c', { image: 'asset:///gone.png', hash: 'old', prompt: cat }),
    node('d', { comic: { pages: [{ image: cat, history: [{ image: cat }] }], cover: { image: cat } } }),
  ];
  const { blob, skippedAssets } = await packagesOf(nodes).exportProjectPackage('p');
  expect(skippedAssets).toEqual(['asset:///gone.png']);

  disk.files.clear();
  const project = await packagesOf().importProjectPackage(blob);
  expect(disk.files.size).toBe(2);
  const [catHash, filmHash] = [await hashOf('cat'), await hashOf('film')];
  const [catPath, filmPath] = [`/root/assets/${catHash}.png`, `/root/assets/${filmHash}.mp4`];
  expect([disk.text(catPath), disk.text(filmPath)]).toEqual(['cat', 'film']);
  const newCat = `asset://${catPath}`;
  const fileFields = { localFilePath: catPath, hash: catHash, assetId: `id-${catHash}` };
  expect(project.nodes.map(({ data }) => data)).toEqual([
    {
      ...nodes[0]?.data,
      image: newCat,
      images: [newCat],
      references: [{ imageUrl: newCat }],
      // Belongs to a run, which doesn't travel.
      previousResult: undefined,
      ...fileFields,
    },
    {
      ...nodes[1]?.data,
      cutFrom: undefined,
      video: `asset://${filmPath}`,
      mentionedAssets: [{ assetId: 'f', videoUrl: `asset://${filmPath}` }],
      localFilePath: filmPath,
      hash: filmHash,
      assetId: `id-${filmHash}`,
    },
    { mode: 'IMAGE', status: 'idle', image: 'asset:///gone.png', prompt: cat },
    {
      ...nodes[3]?.data,
      comic: {
        pages: [{ image: newCat, history: [{ image: newCat }] }],
        cover: { image: newCat },
      },
    },
  ]);
  expect(project).toMatchObject({ projectName: '短片', connections: [connect('a', 'b')] });
});

const hashOf = (text: string) => sha256Hex(new TextEncoder().encode(text));

/** A package as somebody else might have made it. */
async function forge({
  asset = {},
  manifest = {},
  project = { nodes: [] },
}: {
  asset?: object;
  manifest?: object;
  project?: unknown;
}) {
  const zip = new ZipWriter(new BlobWriter());
  const archivePath = 'assets/x.png';
  const hash = await hashOf('cat');
  const listed = {
    bundleUri: bundleUriOf(archivePath),
    archivePath,
    hash,
    mimeType: '',
    extension: 'png',
    size: 3,
  };
  const head = { format: packageFormat, bundleVersion: 1, assets: [{ ...listed, ...asset }], ...manifest };
  await zip.add('manifest.json', new TextReader(JSON.stringify(head)));
  await zip.add('project.json', new TextReader(JSON.stringify(project)));
  await zip.add(archivePath, new TextReader('cat'));
  return zip.close();
}

test.each([
  ['another format', { manifest: { format: 'zip' } }, 'Invalid project package format'],
  ['a later version', { manifest: { bundleVersion: 2 } }, 'Unsupported project package version: 2'],
  ['no project', { project: [] }, 'Invalid project package format'],
  ['a climbing hash', { asset: { hash: '../../x' } }, 'Invalid project package asset'],
  ['a climbing extension', { asset: { extension: 'png/../../x' } }, 'Invalid project package asset'],
  ['a wrong hash', { asset: { hash: 'a'.repeat(64) } }, 'wrong hash'],
  ['a missing medium', { asset: { archivePath: '../x.png' } }, 'Project package asset is missing: ../x.png'],
])('a package with %s is refused and writes nothing', async (_, changes, message) => {
  const forged = await forge(changes);
  await expect(packagesOf().importProjectPackage(forged)).rejects.toThrow(message);
  expect([...disk.files.keys()]).toEqual([]);
});

test('what is no package at all is refused', async () => {
  await expect(packagesOf().importProjectPackage(new Blob(['PK']))).rejects.toThrow(
    'Invalid project package format',
  );
});

test('nodes from another project get copies of their media; a text node stays itself', async () => {
  disk.put('/other/cat.png', 'cat');
  const nodes = [node('a', { image: 'asset:///other/cat.png' }), node('b', { mode: 'TEXT', prompt: '猫' })];
  const migrated = await packagesOf().migrateNodesAcrossProjects(nodes);
  expect(migrated[0]?.data.image).toBe(`asset:///root/assets/${await hashOf('cat')}.png`);
  expect(migrated[1]).toBe(nodes[1]);
});
