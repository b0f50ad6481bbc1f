/*
 * Tests when layers nodes get their flattened picture and what a run receives from
 * `neighbours.drawPictures`. Its answer is a lookup from an address and a node id to the present
 * picture, or undefined if no present picture could be had. Drawing and storing are mocked: the
 * source address decides whether a drawing succeeds, fails or never ends, and each stored picture
 * gets the next number.
 */
import { node } from '@tests/builders/canvas';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { neighbours } from '@/generation/neighbours';
import { addLeaveGuard, leaveWorkbenches } from '@/projects/leaving/leaveGuards';
import { changeWorkbench } from '@/projects/nodeWork';
import { useOpenProject } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { startComposites } from './composites';
import { createLayerRecord, type LayerStack } from './records';

const silent = 'https://gateway/never-answers.png';
const gone = 'https://gateway/gone.png';
// Three outcomes by source: `gone` rejects, `silent` stays pending for ever, and anything else
// gives an empty object, since no pixels are looked at here.
vi.mock('./drawStack', () => ({
  async flattenLayerStack({ source }: LayerStack) {
    if (source.image === gone) throw new Error('HTTP 404');
    return source.image === silent ? new Promise(() => {}) : {};
  },
}));
/**
 * Runs on through the whole file and is not reset. Exact numbers are therefore expected only in
 * the first test; later ones just look for 'drawn'.
 */
let drawn = 0;
const persistImageBlob = vi.hoisted(() => vi.fn());
persistImageBlob.mockImplementation(async () => ({ image: `asset://drawn ${++drawn}` }));
vi.mock('@/storage/assets/persistImage', () => ({ persistImageBlob }));
vi.mock('@/storage/media/smallPictures', () => ({ smallPictures: { find() {} } }));

const layers = [createLayerRecord({ name: '人', image: 'asset://a', origin: 'ai-split' })];
/**
 * The node shows its bare source picture at first, so an address with 'drawn' proves that a
 * drawing was stored. The last argument overrides fields of the stack, such as its layers.
 */
const layersNode = (id: string, image: string, layerStack = {}) => {
  const source = { image, width: 8, height: 8 };
  const stack = { version: 1, source, layers, status: 'ready', ...layerStack };
  return node(id, { nodeKind: 'layers', image, layerStack: stack });
};

test('a run waits for its own nodes only, and gets the picture of its node, not that of a copy', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  const original = layersNode('original', 'asset://photo');
  // Shares the original's data and so its picture address. Only the node id can tell the two apart
  // in the lookup.
  const copy = node('copy', original.data);
  installCanvas({ nodes: [layersNode('stuck', silent), original, copy] });
  onTestFinished(startComposites());
  // Not awaited, as this drawing never ends. The next call must get its answer all the same.
  void neighbours.drawPictures(['stuck']);

  const latest = await neighbours.drawPictures(['original', 'photo']);
  const seenBy = ['original', 'copy', 'photo'].map(id => latest?.('asset://photo', id));
  // Only the original was asked for and drawn. The copy keeps the address it came with, and so
  // does 'photo', an id without a node on the canvas.
  expect(seenBy).toEqual(['asset://drawn 1', 'asset://photo', 'asset://photo']);
  await neighbours.drawPictures(['copy']);
  expect(openDocument.node('copy')?.data.image).toBe('asset://drawn 2');

  // A list that was opened before the layers changed still has the address of an earlier drawing.
  const [layer] = layers;
  // Moving the layer makes 'drawn 1' outdated, and the next drawing becomes 'drawn 3'.
  const moved = { layerStack: { ...(original.data.layerStack as object), layers: [{ ...layer, x: 0.5 }] } };
  changeWorkbench('original', () => moved);
  await neighbours.drawPictures(['original']);
  // The second call finds nothing changed and draws nothing, yet it must still lead from 'drawn
  // 1', two pictures back in this file's count, to the present one.
  const now = await neighbours.drawPictures(['original']);
  expect(now?.('asset://drawn 1', 'original')).toBe('asset://drawn 3');
});

test('a project that is left has the picture of its layers, also of those that a workbench applies on leaving', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  // Starts without layers; they arrive only through the guard's `leave` below. The picture can
  // thus be there only if drawing follows the changes made on leaving.
  installCanvas({ nodes: [layersNode('layers', 'asset://photo', { layers: [] })] });
  onTestFinished(startComposites());
  const { data } = layersNode('layers', 'asset://photo');
  const leave = async () => changeWorkbench('layers', () => data);
  onTestFinished(addLeaveGuard({ save: async () => {}, leave }));
  expect(await leaveWorkbenches()).toBe(true);
  expect(openDocument.node('layers')?.data.image).toContain('drawn');
});

test('a run gets the layers as they are also when the disk had no room for their picture before', async () => {
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [layersNode('layers', 'asset://photo')] });
  onTestFinished(startComposites());
  // Each rejection is used up by one attempt to store. Both must be spent by the first answer, or
  // the second round could not succeed.
  for (const _ of ['before', 'now']) persistImageBlob.mockRejectedValueOnce(new Error('磁盘已满'));
  // The first answer is undefined instead of the outdated photo. The second shows that an earlier
  // failure isn't remembered as final: the same layers are drawn again without having been
  // changed.
  for (const expected of [undefined, expect.stringContaining('drawn')]) {
    const latest = await neighbours.drawPictures(['layers']);
    expect(latest?.('asset://photo', 'layers')).toEqual(expected);
  }
});

// Covers a source that never answers and one that fails at once. Either way the run gets
// undefined, so it can't mistake the old address for the present picture.
test.each([silent, gone])('a run doesn’t wait for ever for %s, and sends no older picture', async source => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [layersNode('broken', source)] });
  onTestFinished(startComposites());
  // The second press must neither hang on the drawing left over from the first nor take its
  // failure for a finished picture.
  for (const _ of ['press', 'another press']) {
    const answer = neighbours.drawPictures(['broken']);
    // The clock is fake, so a minute passes at once; by then the wait must have been given up. The
    // promise is awaited only afterwards, because it could not settle while the clock stands
    // still.
    await vi.advanceTimersByTimeAsync(60_000);
    expect(await answer).toBeUndefined();
  }
});

test('a layer that never comes holds up no run once it is hidden', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  useOpenProject.setState({ project: { id: 'p' } as ProjectListEntry });
  installCanvas({ nodes: [layersNode('broken', silent)] });
  onTestFinished(startComposites());
  const refused = neighbours.drawPictures(['broken']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await refused).toBeUndefined();
  // The same node id now has a source that can be drawn, while the earlier drawing for that id is
  // still pending. The new request must not queue behind it.
  installCanvas({ nodes: [layersNode('broken', 'asset://photo')] });
  const drawn = neighbours.drawPictures(['broken']);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await drawn).toBeDefined();
});
