import { node } from '@tests/builders/canvas';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { installCanvas } from '@/canvas/model/openHistory';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { wait } from '@/common/async';
import { keysOf } from '@/common/keysOf';
import { drafts } from '@/kit/drafts';
import { cropOf, paperOf, placeOnPaper, planBoard, withFrame } from './board/geometry';
import { cellRects, gridOutputSize, moveCell, resizeCells, shownCells } from './grid';
import { type BoardItem, type CollagePicture, frameModes } from './records';
import { type CollageSession, startCollage } from './session';

vi.mock('./board/previews', () => ({
  createPreviews: () => ({
    load: () => wait(20).then(() => ({ width: 200, height: 100 })),
    release() {},
  }),
}));

vi.mock('../pictureRuns/pictures', () => ({ storePicture: async (file: File) => `asset://${file.name}` }));
vi.mock('@/storage/media/naturalSize', async original => ({
  ...(await original<object>()),
  readImageBlobSize: async () => ({ width: 200, height: 100 }),
}));

const picture = (id: string): CollagePicture => ({
  id,
  url: id,
  sourceUrl: id,
  displayName: id,
  sourceLabel: '',
});
const item = (place: Partial<BoardItem>): BoardItem => ({
  id: 'i',
  picture: picture('i'),
  x: 2000,
  y: 1500,
  width: 400,
  height: 200,
  angle: 0,
  ...place,
});

test('cells keep their places when the grid changes its size, and two of them change places', () => {
  const nine = resizeCells([...'123456789'].map(picture), 3);
  const ids = (cells: typeof nine) => cells.map(cell => cell?.id ?? '-').join('');
  const four = { cells: resizeCells(nine, 2), gridSize: 2 };
  expect(ids(shownCells(four))).toBe('1234');
  expect([ids(resizeCells(four.cells, 3)), ids(resizeCells(nine, 4)), ids(moveCell(nine, 0, 8))]).toEqual([
    '123456789',
    '123456789-------',
    '923456781',
  ]);
  expect(cellRects({ width: 1920, height: 1920 }, 3)[4]).toEqual({ x: 655, y: 655, w: 609, h: 609 });
  expect(gridOutputSize({ resolution: 1920, ratio: '16:9' })).toEqual({ width: 1920, height: 1080 });
});

test('the board saves its frame, or all that its turned pictures cover, within the largest size', () => {
  const free = { frame: 'none', frameSize: 1920 } as const;
  const crop = cropOf({ ...free, items: [item({ angle: 90 })] });
  expect(Object.values(crop).map(Math.round)).toEqual([1900, 1300, 200, 400]);
  const spread = {
    ...startCollage([]).state.getState().collage,
    items: [item({ x: 200 }), item({ x: 3800 })],
  };
  const framed = withFrame(spread, { frame: '16:9' });
  expect(cropOf({ ...framed, frame: 'none' })).toMatchObject({ x: 1040, width: 1920 });
  const upright = withFrame(framed, { frame: '9:16' });
  expect(cropOf({ ...upright, frame: 'none' })).toMatchObject({ x: 1460, width: 1080 });
  expect(withFrame(upright, { frame: '16:9' })).toEqual(framed);
  const large = withFrame(upright, { frameSize: 3840 });
  expect(cropOf({ ...large, frame: 'none' })).toMatchObject({ x: 920, width: 2160 });
  expect(withFrame(large, { frame: 'none' }).items).toEqual(spread.items);
  expect(paperOf({ frame: '9:16', frameSize: 1920 })).toEqual({ x: 1460, y: 540, width: 1080, height: 1920 });
  const collage = { ...free, background: 'white', gridSize: 2, resolution: 1920, ratio: '1:1' } as const;
  const wide = planBoard({ ...collage, cells: [], items: [item({ width: 16_384, height: 400 })] });
  expect(wide.size).toEqual({ width: 8192, height: 200 });
  expect(wide.ops[0]?.rect).toEqual({ x: 0, y: 0, width: 8192, height: 200 });
});

test('pictures are as large as another frame has room for, and as they were left in the one in which they were arranged', () => {
  const { collage } = startCollage([]).state.getState();
  const paper = { ...collage, frame: '16:9', frameSize: 1920 } as const;
  const left = { ...paper, items: [item({ x: 1280, y: 1230 }), item({ x: 2080, y: 1230 })] };
  const free = withFrame(left, { frame: 'none' });
  expect(planBoard(free).size).toEqual({ width: 4000, height: 667 });
  const upright = withFrame(free, { frame: '9:16' });
  expect(cropOf({ ...upright, frame: 'none' })).toEqual({ x: 1460, y: 1410, width: 1080, height: 180 });
  expect(withFrame(upright, { frame: '16:9' })).toEqual(left);
  // What was moved by hand is arranged anew.
  const moved = { ...upright, items: upright.items.map(one => ({ ...one, y: one.y + 100 })) };
  const wide = withFrame(moved, { frame: '16:9' });
  expect(cropOf({ ...wide, frame: 'none' })).toMatchObject({ x: 1040, y: 1340, width: 1920, height: 320 });
});

const shapes = {
  wide: [3840, 2160],
  photo: [900, 600],
  upright: [2000, 3000],
  square: [2048, 2048],
} as const;
const papers = keysOf(frameModes).flatMap(frame => keysOf(shapes).map(shape => [frame, shape] as const));

test.each(papers)('on the paper "%s", new pictures (%s) lie beside what is there', (frame, shape) => {
  const [width, height] = shapes[shape];
  const addTo = (items: BoardItem[], count: number): BoardItem[] =>
    count === 0
      ? items
      : addTo(
          [...items, item(placeOnPaper({ width, height }, { frame, frameSize: 1920, items }))],
          count - 1,
        );
  const boxOf = (place: BoardItem) => cropOf({ frame: 'none', frameSize: 0, items: [place] });
  const covering = (items: BoardItem[]) =>
    items.filter((one, at) => items.slice(0, at).some(other => overlaps(boxOf(one), boxOf(other))));
  const paper = paperOf({ frame, frameSize: 1920 });

  const six = addTo([], 6);
  expect(six.toSorted((a, b) => a.y - b.y || a.x - b.x)).toEqual(six);
  expect(covering(six)).toEqual([]);
  expect(
    cropOf({ frame: 'none', frameSize: 0, items: [...six, item({ ...paper, x: 2000, y: 1500 })] }),
  ).toEqual(paper);

  // One was deleted, one turned and one moved.
  const [first, , third] = six as [BoardItem, BoardItem, BoardItem];
  const changed = [
    { ...first, angle: 90 },
    { ...third, x: third.x - 100 },
  ];
  expect(covering(addTo(changed, 2)).length).toBe(covering(changed).length);

  // One fills the paper, and still the others keep off each other.
  const ground = item({ ...paper, x: 2000, y: 1500 });
  expect(covering(addTo([ground], 5).slice(1))).toEqual([]);
  const places = addTo([], 16).map(({ x, y }) => `${x} ${y}`);
  expect(new Set(places).size).toBe(16);
});

test('a collage takes pictures in the order of selection; one that was left shows a picture as its node does by now, unless that has several', () => {
  stubSettingsStore();
  const openWith = (alone: string, images: string[], selected = ['a', 'b']) => {
    installCanvas({ nodes: [node('a', { image: alone }), node('b', { images })] });
    return startCollage(selected);
  };
  const urlsOf = ({ state }: CollageSession) =>
    state.getState().collage.cells.map(picture => picture?.sourceUrl);
  const first = openWith('https://x/1.png', ['https://x/2.png', 'https://x/3.png']);
  const other = startCollage(['b', 'a']);
  expect(urlsOf(other)).toEqual(['https://x/2.png', 'https://x/3.png', 'https://x/1.png', undefined]);
  first.change({ background: 'black' });
  const again = openWith('https://x/4.png', ['https://x/3.png', 'https://x/5.png'], ['b', 'a']);
  expect(urlsOf(again)).toEqual(['https://x/4.png', 'https://x/2.png', 'https://x/3.png', undefined]);
});

test('a picture that the board shows anew by itself is no step of the user', async () => {
  stubSettingsStore();
  const open = (image: string) => {
    installCanvas({ nodes: [node('a', { image })] });
    return startCollage(['a']);
  };
  const first = open('https://x/1.png');
  const [shown] = first.state.getState().collage.cells;
  const place = { x: 0, y: 0, width: 100, height: 100, angle: 0 };
  first.change({ items: [{ id: 'item', picture: shown as CollagePicture, ...place }] });
  const { state } = open('https://x/2.png');
  await expect.poll(() => state.getState().collage.items[0]?.height).toBe(50);
  expect(state.getState().canUndo).toBe(false);
});

test('pictures that are chosen quickly are a step each, and nothing is whole before the last has come', async () => {
  stubSettingsStore();
  const session = startCollage([]);
  await wait(1);
  session.state.setState({ layout: 'free' });
  for (const id of ['a', 'b']) {
    session.track(session.add(picture(id)));
    await wait(60);
  }
  session.track(session.add(picture('c')));
  await session.whenWhole();
  const shown = () => session.state.getState().collage.items.map(({ picture }) => picture.id);
  expect(shown()).toEqual(['a', 'b', 'c']);
  session.undo();
  expect(shown()).toEqual(['a', 'b']);
  session.settle();
});

test('a collage is still there after a kill, until it is on the canvas', async () => {
  const stored = stubSettingsStore();
  const first = startCollage([]);
  await first.add(picture('a'));
  first.state.setState({ layout: 'free' });
  drafts.storeNow();
  expect([...stored.values()].join()).toContain('"sourceUrl":"a"');
  const again = startCollage([]);
  expect(again.state.getState()).toMatchObject({
    layout: 'free',
    collage: { cells: [{ id: 'a' }, null, null, null] },
  });
  await again.add(picture('b'));
  again.settle();
  // The free board is on the canvas, the grid isn't.
  const grid = startCollage([]);
  expect(grid.state.getState()).toMatchObject({
    layout: 'grid',
    collage: { cells: [{ id: 'a' }, null, null, null], items: [] },
  });
  grid.settle();
  expect(startCollage([]).state.getState()).toMatchObject({
    layout: 'grid',
    collage: { cells: [null, null, null, null] },
  });
});

test('a file that arrives after its collage was closed joins the newer one, or its draft', async () => {
  stubSettingsStore();
  const names = () =>
    startCollage(['late'])
      .state.getState()
      .uploads.map(({ displayName }) => displayName);
  const first = startCollage(['late']);
  const late = ['a', 'b'].map(name => new File([name], name));
  const arriving = first.upload(late[0] as File);
  first.stop();
  const second = startCollage(['late']);
  second.change({ background: 'black' });
  await arriving;
  expect(second.state.getState()).toMatchObject({
    collage: { background: 'black' },
    uploads: [{ displayName: 'a' }],
  });
  const another = second.upload(late[1] as File);
  second.stop();
  await another;
  expect(names()).toEqual(['b', 'a']);
  startCollage(['late']).settle();
});

test('files that are dropped one after the other land each in its own cell', async () => {
  stubSettingsStore();
  const session = startCollage([]);
  await Promise.all([3, 1].map(cell => session.upload(new File([], `${cell}`), cell)));
  expect(session.state.getState().collage.cells.map(cell => cell?.displayName)).toEqual([
    undefined,
    '1',
    undefined,
    '3',
  ]);
  session.settle();
});

test('undo shows the layout in which it takes something back', async () => {
  stubSettingsStore();
  const session = startCollage([]);
  await wait(1);
  session.setCell(0, picture('a'));
  session.state.setState({ layout: 'free' });
  await wait(60);
  await session.add(picture('b'));
  const shown = [1, 2].map(() => {
    session.undo();
    const { layout, collage } = session.state.getState();
    return [layout, collage.items.length, collage.cells[0]?.id];
  });
  expect(shown).toEqual([
    ['free', 0, 'a'],
    ['grid', 0, undefined],
  ]);
  session.settle();
});

test('a collage that an earlier version kept under the order of selection is found in any, until it is on the canvas', () => {
  stubSettingsStore();
  const layoutOf = (...ids: string[]) => startCollage(ids).state.getState().layout;
  drafts.write('collage/undefined/c,a,b', { layout: 'free' });
  drafts.storeNow();
  expect([layoutOf('b', 'c', 'a'), layoutOf('a', 'b')]).toEqual(['free', 'grid']);
  startCollage(['a', 'b', 'c']).state.setState({ layout: 'grid' });
  expect(layoutOf('c', 'a', 'b')).toBe('grid');
  startCollage(['a', 'b', 'c']).settle();
  expect([layoutOf('c', 'a', 'b'), drafts.placesBelow('collage/')]).toEqual(['grid', []]);
});
