import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { useAuthState } from '@/account/authState';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { ContentNode } from '@/canvas/model/records';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { getNodeWorkDB, storePersistence } from '@/storage/collections/databases';
import { canvasSafeImageSource } from '@/storage/media/images';
import { handleImageAdjustResult, handleImageEditResult, handleMergeSlices } from './editedPictures';
import { addExtendLauncher, startNodeRequests } from './nodeRequests';
import { handleAddSliceGridToCanvas } from './slices';
import { keepSourceAudio } from './sourceAudio';
import { handleVideoTranscodeResult } from './transcodes';

startNodeRequests();

const given = [
  node('a', { name: '海报', image: 'asset://a' }),
  node('b', { image: 'asset://b' }, { at: [0, 400] }),
];
const made = () => openDocument.nodes.filter(({ id }) => id.length > 1) as ContentNode[];
const sources = () => openDocument.connections.map(({ source }) => source);
const allSettled = () =>
  vi.waitFor(() => expect(made().filter(({ data }) => data.status === 'loading')).toEqual([]), 10_000);

beforeEach(() => installCanvas({ nodes: given }));
afterEach(() => vi.unstubAllGlobals());

/** Three columns and two rows, each cell in a red of its own. */
function sheet(): Promise<Blob> {
  const context = new OffscreenCanvas(1000, 601).getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (let cell = 0; cell < 6; cell++) {
    context.fillStyle = `rgb(${cell * 40} 0 0)`;
    context.fillRect((cell % 3) * 333, Math.floor(cell / 3) * 300, 333, 300);
  }
  return context.canvas.convertToBlob();
}

async function sizeAndLastRed(url = '') {
  const { source, width, height } = await canvasSafeImageSource(url);
  const context = new OffscreenCanvas(width, height).getContext('2d');
  context?.drawImage(source, 0, 0);
  return [width, height, context?.getImageData(width - 1, height - 1, 1, 1).data[0]];
}

test('a merge hangs on each of its sources once, and is filled even when it is undone and redone around its save', async () => {
  handleMergeSlices({
    sourceNodeId: 'a',
    mergedUrl: await sheet(),
    lineageSourceIds: ['a', 'b', 'a', 'gone'],
  });
  const [merge] = made();
  expect([merge?.data.label, merge?.data.refNodeIds, sources()]).toEqual([
    '海报 - 合成',
    ['a', 'b'],
    ['a', 'b'],
  ]);
  expect(openDocument.selectedNodeIds).toEqual([merge?.id]);
  undoRouter.handleUndo();
  expect([made(), sources()]).toEqual([[], []]);
  const waiting = storePersistence<{ id: string; nodeId: string }>(getNodeWorkDB, 'outcomes');
  await expect
    .poll(() => waiting?.loadAll(), { timeout: 10_000 })
    .toContainEqual(expect.objectContaining({ nodeId: merge?.id }));
  undoRouter.handleRedo();
  await allSettled();
  expect(made()[0]?.data).toMatchObject({
    image: expect.stringMatching(/^data:image\/png/),
    originality: { channel: 'local-edit' },
  });
});

test.each(['in a worker', 'on the page, without workers'])('a grid is cut in row order %s', async way => {
  if (way !== 'in a worker') vi.stubGlobal('Worker', undefined);
  const source = { src: URL.createObjectURL(await sheet()), width: 1000, height: 601 };
  void handleAddSliceGridToCanvas({ sourceNodeId: 'a', source, rows: 2, cols: 3 });
  await allSettled();
  const cells = await Promise.all(made().map(({ data }) => sizeAndLastRed(data.image)));
  expect(cells).toEqual([0, 40, 80, 120, 160, 200].map(red => [333, 300, red]));
  const [first, second] = made();
  expect((second?.position.x ?? 0) - (first?.position.x ?? 0) - (first?.width ?? 0)).toBe(24);
  undoRouter.handleUndo();
  expect([made(), sources()]).toEqual([[], []]);
});

test('the cells of a picture that is unreadable say so', async () => {
  const source = { src: URL.createObjectURL(new Blob(['no picture'])), width: 10, height: 10 };
  void handleAddSliceGridToCanvas({ sourceNodeId: 'a', source, rows: 1, cols: 2 });
  await allSettled();
  expect(made().map(({ data }) => data.errorMessage)).toEqual(Array(2).fill('原图加载失败：图片解码失败'));
});

test('a tool learns whether its picture was added: the source may be gone by then', () => {
  const grade = (sourceNodeId: string) => handleImageAdjustResult({ sourceNodeId, src: 'asset://graded' });
  expect([grade('a'), grade('gone')]).toEqual([true, false]);
  expect(sources()).toEqual(['a']);
});

test('a transcode keeps its result when an edit of its time is undone, and goes with its connection by one undo', () => {
  const report = { nodeId: 'gif', sourceNodeId: 'a', kind: 'image' } as const;
  handleVideoTranscodeResult({ ...report, phase: 'placeholder', nameSuffix: 'GIF' });
  handleVideoTranscodeResult({ ...report, phase: 'progress', percent: 40 });
  expect(made()[0]?.data).toMatchObject({ name: '海报 - GIF', importProgress: 40 });
  handleImageEditResult({ sourceNodeId: 'b', src: 'asset://drawn', kind: 'sketch' });
  expect(openDocument.node('b')?.data).toMatchObject({ image: 'asset://drawn', fileName: '草图.png' });
  handleVideoTranscodeResult({
    ...report,
    phase: 'done',
    videoUrl: 'asset://loop.gif',
  });
  handleVideoTranscodeResult({ ...report, phase: 'progress', percent: 90 });

  undoRouter.handleUndo();
  const { image, video, status, importProgress } = made()[0]?.data ?? {};
  expect([image, video, status, importProgress]).toEqual([
    'asset://loop.gif',
    undefined,
    undefined,
    undefined,
  ]);
  undoRouter.handleUndo();
  expect([made(), sources(), undoRouter.availability.canUndo]).toEqual([[], [], false]);
});

test.each([
  ['p', '4:1', 1],
  ['q', '3:2', 0],
])('two clicks on a panorama %s of %s make one more, with %i scene requests', async (id, ratio, count) => {
  useAuthState.setState({ isAuthenticated: true });
  const settings = { panoramaMode: 'long-strip', panoramaGenerationRatio: ratio };
  const scene = { ...settings, apiModel: 'm', prompt: ' 雪山 ' };
  installCanvas({ nodes: [node(id, { nodeKind: 'panorama', ...scene })] });
  const requests = vi.fn();
  onTestFinished(onWindowEvent('orvex_generate_panorama_scene', requests));
  for (let click = 0; click < 2; click++) sendWindowEvent('orvex_regenerate_panorama', { sourceNodeId: id });
  await new Promise(resolve => setTimeout(resolve));
  const request = expect.objectContaining({ nodeId: made()[0]?.id, userPrompt: '雪山' });
  expect([sources(), requests.mock.calls]).toEqual([[id], Array(count).fill([request])]);
});

test("a source's sound is muxed once at a time, and the user reads where the film lies when its place has gone", async () => {
  const mux = vi.fn(async () => ({ success: true, path: '/root/videos/100% new.mp4' }));
  const getStorageConfig = async () => ({ success: true, rootPath: '/root' });
  onTestFinished(enterDesktop({ promptReverseMuxSourceAudio: mux, getStorageConfig } as object).leave);
  const nodes = [
    node('s', { video: 'asset://source' }),
    node('k', { viewModeName: promptReverseViewMode, refNodeIds: ['s'] }),
    node('g', { video: 'asset://generated', refNodeIds: ['s', 'k'] }),
  ];
  installCanvas({ nodes });
  await Promise.all([keepSourceAudio('g'), keepSourceAudio('g')]);
  expect(mux).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ sourceUrl: 'asset://source' }));
  expect(made().map(({ data }) => data.video)).toEqual(['asset:///root/videos/100%25 new.mp4']);

  const told = vi.spyOn(toast, 'info');
  const late = keepSourceAudio('g');
  installCanvas();
  await late;
  expect(told.mock.lastCall?.[0]).toContain('/root/videos/100% new.mp4');
  told.mockRestore();
  expect(made()).toEqual([]);
});

test('a blank chat answer gives way to its prompt, and a clip without its film to a plain launcher', () => {
  sendWindowEvent('orvex_chat_send_to_canvas', {
    text: '  ',
    prompt: '一只猫',
    sourceNodeIds: ['gone', 'a'],
  });
  addExtendLauncher({ nodeId: 'b', clipUrl: 'asset://clip' });
  const [answer, launcher] = made().map(({ data }) => data);
  expect([answer?.prompt, answer?.autoName, sources()]).toEqual(['一只猫', 'AI对话 · 海报', ['a', 'b']]);
  expect([launcher?.workbenchTaskType, launcher?.extendClip]).toEqual(['VIDEO_EXTEND', undefined]);
});

test('answers of the chat lie neither on the nodes that are there nor on each other', () => {
  for (const text of ['一', '二', '三']) sendWindowEvent('orvex_chat_send_to_canvas', { text });
  const boxes = openDocument.nodes.map(each => nodeAbsoluteBox(each, openDocument.nodes));
  const covering = boxes.filter((box, at) => boxes.slice(0, at).some(other => overlaps(box, other)));
  expect([boxes.length, covering]).toEqual([5, []]);
});
