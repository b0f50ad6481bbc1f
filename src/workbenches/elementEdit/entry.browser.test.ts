import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { handleSlice } from '@/canvas/nodes/editors/slicing/sliceActions';
import { sendWindowEvent } from '@/common/windowEvents';
import { elementEditEntry } from './entry';

const drawPicture = () =>
  Object.assign(document.createElement('canvas'), { width: 8, height: 8 }).toDataURL();

test.each<[string, (batch: ReturnType<typeof node>) => unknown]>([
  ['element edit', ({ id }) => sendWindowEvent('orvex_open_element_edit', { nodeId: id })],
  ['slicing', batch => handleSlice(batch, 2, 2)],
])('%s of one picture of a batch shows that picture, and not the grid of all', async (_, begin) => {
  const batch = node('batch', { images: [drawPicture(), drawPicture()], isMultiImageExpanded: true });
  installCanvas({ nodes: [batch] });
  onTestFinished(elementEditEntry.startCanvas?.() ?? (() => {}));
  await begin(batch);
  expect(openDocument.node('batch')?.data.isMultiImageExpanded).toBe(false);
});
