import { node } from '@tests/builders/canvas';
import { expect, test, vi } from 'vitest';
import { buildContentNode } from '@/canvas/model/commands/addNodes';
import { createConfigNodeData } from '@/canvas/model/newNodeData';
import { shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { chooseBody, shouldShowMissingPlaceholder } from './body/bodyRules';
import { computeQueueBadges } from './body/loading/queueBadges';
import { mediaSourcesOf } from './body/media/resolveNodeMedia';
import { createPictureJobs } from './body/media/thumbnails';
import { magnetStep } from './shell/magnet';
import { correctedNodeSize } from './shell/nodeSizing';
import { resolveNodeOverlay } from './shell/overlayRules';

const size = (width: number, height: number) => ({ width, height });

test.each<[CanvasNodeData, string]>([
  [{ configNode: true, nodeKind: 'comic' }, 'comic'],
  [{ configNode: true, image: 'a' }, 'media'],
  [{ configNode: true, status: 'loading', importProgress: 3 }, 'loading'],
  [{ depthVideo: {}, nodeKind: 'comic' }, 'depthVideo'],
  [{ depthVideo: {}, video: 'a' }, 'media'],
])('%o has the body %s', (data, body) => expect(chooseBody(data)).toBe(body));

test('the shown picture is the chosen one, never the thumbnail of the one saved last', () => {
  expect(shownImageOf({ images: ['only'] })).toBe('only');
  const sources = mediaSourcesOf({
    images: ['a', 'b', 'c'],
    selectedImageIndex: 7,
    image: 'a',
    thumbnail: 'small a',
  });
  expect([sources.image, sources.thumbnail]).toEqual(['c', undefined]);
});

test('a missing file takes the whole node only when nothing small is left of it', () => {
  const data = { image: 'asset:///a.png', mediaMissing: true };
  const shown = ['data:small', 'asset:///a.png', undefined];
  expect(shown.map(resolvedImage => shouldShowMissingPlaceholder(data, { resolvedImage }))).toEqual([
    false,
    true,
    true,
  ]);
});

const slice = { image: 'a', mediaBox: { width: 200, height: 150, sourceWidth: 400, sourceHeight: 300 } };
const film: CanvasNodeData = { mode: 'VIDEO', aspectRatio: '16:9' };
const running: CanvasNodeData = { ...film, status: 'loading' };
const grid = { images: ['a', 'b', 'c'], isMultiImageExpanded: true };

test.each([
  ['a picture', { image: 'a' }, size(300, 300), size(1000, 500), size(600, 300)],
  ['its thumbnail, rounded otherwise', { image: 'a' }, size(533, 300), size(800, 449.7), undefined],
  ['a slice', slice, size(200, 150), size(401, 300), undefined],
  ['a slice with another picture', slice, size(200, 150), size(400, 400), size(300, 300)],
  ['a grid', grid, size(300, 300), size(64, 64), size(624, 624)],
  ['a grid that has just come into view', grid, size(1090, 624), undefined, undefined],
  ['a film that is being made', running, size(300, 300), size(300, 300), size(533, 300)],
  ['a film that is still to be made', film, size(300, 300), undefined, undefined],
  ['a new sound', { audio: 'a' }, size(300, 220), undefined, size(290, 140)],
  ['a sound that was sized', { audio: 'a' }, size(320, 180), undefined, undefined],
  [
    'a deck',
    { image: 'a', foldStack: { memberIds: ['b'], anchor: { x: 0, y: 0 } } },
    size(300, 300),
    size(9, 3),
    undefined,
  ],
])('the size of %s', (_, data, now, pixels, corrected) =>
  expect(correctedNodeSize(data, now, pixels)).toEqual(corrected),
);

test('a new audio node keeps its size when its sound arrives, and so its panel its place', () => {
  const { data, width = 0, height = 0 } = buildContentNode({ x: 0, y: 0 }, createConfigNodeData('AUDIO'));
  expect(correctedNodeSize({ ...data, audio: 'a.mp3' }, { width, height })).toBeUndefined();
});

test('a tool needs the selection, the details do not, and a drag hides both', () => {
  const facts = { data: {}, selected: true, isOnlySelected: true, isDragging: false, isResizing: false };
  const overlays = [{}, { selected: false }, { isDragging: true }].map(change =>
    resolveNodeOverlay({ ...facts, ...change }, ['genInfo', 'imageTool'], false),
  );
  expect(overlays).toEqual(['imageTool', 'genInfo', 'none']);
});

test('loading nodes are numbered by their start', () => {
  const loading = (id: string, loadingStartedAt?: number) =>
    node(id, { status: 'loading', loadingStartedAt });
  const badges = computeQueueBadges([
    loading('unknown'),
    loading('late', 9),
    node('idle'),
    loading('early', 1),
  ]);
  expect(Object.fromEntries(badges)).toEqual({ early: 'QUEUE 1/3', late: 'QUEUE 2/3', unknown: 'QUEUE 3/3' });
});

test('a handle leans within its radius, and keeps off its own node and others', () => {
  const own = { left: -200, right: -10, top: -99, bottom: 99 };
  const others = [{ left: -5, right: 5, top: 30, bottom: 99 }];
  const pointers = [
    [50, 0],
    [56, 0],
    [-20, 0],
    [0, 28],
  ] as const;
  const steps = pointers.map(([x, y]) =>
    magnetStep({ x, y }, { home: { x: 0, y: 0 }, zoom: 0.5, own, others }),
  );
  expect(steps).toEqual([{ x: 48, y: 0 }, 'release', 'home', 'stay']);
});

test('a small picture is made once, and not for a node that has left the screen', async () => {
  const jobs = createPictureJobs(1);
  const make = vi.fn(async () => 'small');
  const [staying, leaving] = [new AbortController(), new AbortController()];
  const asked = [
    jobs.find('a', staying.signal, make),
    jobs.find('a', leaving.signal, make),
    jobs.find('b', leaving.signal, make),
  ];
  leaving.abort();
  expect(await Promise.all(asked)).toEqual(['small', 'small', undefined]);
  expect(make).toHaveBeenCalledTimes(1);
  expect(await jobs.find('b', staying.signal, make)).toBe('small');
});
