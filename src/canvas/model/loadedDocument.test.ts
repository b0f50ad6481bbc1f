import { connect, group, node } from '@tests/builders/canvas';
import { describe, expect, it } from 'vitest';
import { normalizeLoadedConnections, normalizeLoadedNodes } from './loadedDocument';
import { pendingMidjourneyActions } from './midjourney';
import { patchData } from './patchData';
import { withStoredLines } from './places';
import { promptReverseViewMode } from './promptReverse';
import type { CanvasNode, CanvasNodeData } from './records';

const load = (nodes: unknown) => normalizeLoadedNodes(nodes);

describe('a stored project', () => {
  it('opens as far as it can', () => {
    const nodes = load([
      null,
      'text',
      { id: 'without place' },
      { id: 'old', type: 'custom', position: { x: 5, y: 'far' }, data: null },
      node('inside', {}, { parentId: 'frame', extent: 'parent' }),
      { ...group('frame'), data: { label: 'f', isCollapsed: true } },
      node('lost', { foldStack: { memberIds: 5 } as never }, { parentId: 'gone', hidden: true }),
      node('desk', { nodeKind: 'director3d' }, { dragHandle: '.bar' }),
    ]);
    expect(nodes.map(({ id, type }) => [id, type])).toEqual([
      ['old', 'UNIVERSAL'],
      ['frame', 'group'],
      ['inside', 'UNIVERSAL'],
      ['lost', 'UNIVERSAL'],
      ['desk', 'UNIVERSAL'],
    ]);
    const [old, frame, inside, lost, desk] = nodes as [
      CanvasNode,
      CanvasNode,
      CanvasNode,
      CanvasNode,
      CanvasNode,
    ];
    expect(old).toMatchObject({ position: { x: 5, y: 0 }, data: {} });
    expect(frame.data).toEqual({ label: 'f' });
    expect(inside).not.toHaveProperty('extent');
    expect(lost).toMatchObject({ parentId: null });
    expect(lost.hidden).toBeFalsy();
    expect(desk).not.toHaveProperty('dragHandle');
    expect(load({ not: 'a list' })).toEqual([]);
  });

  it('keeps the connections that still join two nodes, each under an id of its own', () => {
    const nodes = [node('a'), node('b'), node('c')];
    const stored = [
      connect('a', 'b'),
      { ...connect('b', 'c'), id: 'c-a-b', type: undefined },
      connect('a', 'gone'),
      null,
    ];
    expect(normalizeLoadedConnections(stored, nodes)).toMatchObject([
      { id: 'c-a-b', source: 'a' },
      { id: 'c-b-c', source: 'b', type: 'custom' },
    ]);
  });
});

describe('work that was cut short', () => {
  const reverse: CanvasNodeData = { mode: 'TEXT', status: 'loading', viewModeName: promptReverseViewMode };
  const checkpoint = JSON.stringify({ windowsTotal: 5, windows: { a: 1, b: 1, c: 1 } });

  it.each<[string, CanvasNodeData, string]>([
    ['an import', { importProgress: 40 }, '上次导入未完成，请删除后重新拖入文件'],
    ['a transcode', { importKind: 'transcode', status: 'success' }, '上次转码未完成，请删除后重新转码'],
    ['a slicing', { importKind: 'slice' }, '上次切分未完成，请删除后重新切分'],
    ['a save', { importKind: 'derive' }, '上次保存未完成，请删除后重新操作'],
    [
      'a Midjourney action',
      { status: 'loading', mjActionPending: true },
      '上次 Midjourney 操作未完成，请回到原图重新操作',
    ],
    [
      'a prompt reverse',
      { ...reverse, promptReverseCheckpoint: checkpoint },
      '提示词反推被中断（关闭了 Tavrel 或切换了项目）。 已完成的分析已保存（画面 3/5 组），点「重试」会从这里继续，不重复计费。',
    ],
    [
      'a new try of one',
      { ...reverse, promptReverseReadaptOf: 'n' },
      '重新生成被中断（关闭了 Tavrel 或切换了项目），请回到原结果节点再点「重新生成」',
    ],
  ])('%s becomes an error that says what to do', (_, data, errorMessage) => {
    const [loaded] = load([node('n', data)]) as [CanvasNode];
    expect(loaded.data).toMatchObject({ status: 'error', errorMessage });
    expect(loaded.data).not.toHaveProperty('importProgress');
    expect(loaded.data).not.toHaveProperty('importKind');
  });

  it('goes on when its result can still come', () => {
    const action = node('mj', { status: 'loading', mjActionPending: true });
    pendingMidjourneyActions.add('mj');
    expect(load([action])[0]?.data.status).toBe('loading');
    pendingMidjourneyActions.delete('mj');
    expect(load([node('run', { status: 'loading' })])[0]?.data.status).toBe('loading');
  });
});

describe('a patch', () => {
  it.each([
    [{ tasks: { a: 1 } }, { 'tasks.b-idx-0': 2 }, { tasks: { a: 1, 'b-idx-0': 2 } }],
    [{ tasks: { a: 1, b: 2 } }, { 'tasks.a': undefined }, { tasks: { b: 2 } }],
    [{}, { 'images.0': 'x' }, { images: ['x'] }],
    [{}, { '__proto__.polluted': true, 'constructor.prototype.polluted': true }, {}],
  ])('%j patched with %j', (data, changes, expected) => {
    const before = structuredClone(data);
    expect(patchData(data, changes)).toEqual(expected);
    expect(data).toEqual(before);
    expect(({} as { polluted?: boolean }).polluted).toBeUndefined();
  });
});

/** The pictures of a film from the second one to the first. */
const ran = { references: [{ nodeId: 'a' }, { nodeId: 'b' }] };

it.each<[string, CanvasNodeData, string[] | undefined]>([
  ['that has never run: in the order of its lines', {}, ['a', 'b']],
  [
    'with a line since its last run: that one is the last',
    { ...ran, loadingStartedAt: 1_700_000_000_000 },
    ['b', 'a'],
  ],
  ['from a recipe: as its references stand', ran, undefined],
])('a node of an earlier version gets its places when it is opened, %s', (_, data, places) => {
  const lines = [
    { ...connect('a', 't'), id: 'c-1700000000001-a-t' },
    { ...connect('b', 't'), id: 'c-1700000000000-b-t' },
  ];
  const nodes = [node('a', { image: 'a.png' }), node('b', { image: 'b.png' }), node('t', data)];
  const opened = withStoredLines({ nodes, connections: lines });
  const { places: kept } = (opened[2]?.data ?? {}) as CanvasNodeData;
  expect(kept?.image).toEqual(places);
});
