/*
 * Builds a canvas project of 5,000 nodes and 8,000 connections, and writes the pictures that its
 * nodes show into the caller's folder, which must exist. Nodes are numbered row by row, and the
 * two helpers use the same columns and pitch as the builder, so a column and row lead to the node
 * that was placed there.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makePicture } from '@sandbox/media/picture';
import { connect, node } from '@tests/builders/canvas';
import { toAssetUrl } from '@/common/assetUrl';

const nodeCount = 5000;
const edgeCount = 8000;
const columns = 80;
const pitch = 400;

/**
 * Column 3 of row 2 is n163. A column of 80 or more runs on into the next row.
 */
export const idAt = (column: number, row: number) => `n${row * columns + column}`;

/** The viewport that has this node at the upper left. */
export const viewportAt = (column: number, row: number, zoom: number) => ({
  x: 40 - column * pitch * zoom,
  y: 40 - row * pitch * zoom,
  zoom,
});

/** Rows of nodes that feed their neighbours. Two of five have a picture, each in a file of its own. */
export async function makeLargeProject(folder: string) {
  const pictures = await Promise.all(
    Array.from({ length: 20 }, (_, index) =>
      makePicture({ width: 512, height: 512, prompt: `镜头 ${index}`, references: 0 }),
    ),
  );
  const nodes = [];
  for (let index = 0; index < nodeCount; index++) {
    const at: [number, number] = [(index % columns) * pitch, Math.floor(index / columns) * pitch];
    const path = join(folder, `${index}.png`);
    const hasPicture = index % 5 < 2;
    if (hasPicture) await writeFile(path, pictures[(index * 7) % 19] as Uint8Array);
    const content = hasPicture
      ? { image: toAssetUrl(path) }
      : { mode: 'TEXT' as const, prompt: `第 ${index} 镜，广角，黄昏的山谷` };
    nodes.push(node(`n${index}`, { ...content, status: 'success' }, { at }));
  }
  const along = nodes.flatMap(({ id }, index) => (index % 10 === 0 ? [] : connect(`n${index - 1}`, id)));
  // Chains of ten give 4,500 connections, so 3,500 are left. Each leads 81 nodes on, mostly one
  // row down and one column right, as from n0 to n81.
  const across = Array.from({ length: edgeCount - along.length }, (_, index) =>
    connect(`n${index}`, `n${index + columns + 1}`),
  );
  return { nodes, connections: [...along, ...across] };
}
