import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import type { LibraryItem } from '@/storage/library/records';
import { sendToCanvas } from './sendToCanvas';

test('the pictures of a folder lie side by side, in their order, and go with one undo', () => {
  stubSettingsStore();
  vi.stubGlobal('window', new EventTarget());
  installCanvas({ nodes: [] });
  const items = Array.from({ length: 24 }, (_, at) => ({ id: `${at}`, type: 'image', url: `${at}.png` }));
  sendToCanvas(items as LibraryItem[]);
  const { nodes } = openDocument;
  expect(nodes.map(({ data }) => data.image)).toEqual(items.map(({ url }) => url));
  const boxes = nodes.map(node => nodeAbsoluteBox(node, nodes));
  expect(boxes.filter((box, at) => boxes.slice(at + 1).some(other => overlaps(box, other)))).toEqual([]);
  undoRouter.handleUndo();
  expect(openDocument.nodes).toEqual([]);
});
