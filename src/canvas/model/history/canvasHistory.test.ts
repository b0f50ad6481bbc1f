import { connect, group, node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { describe, expect, it, vi } from 'vitest';
import { addLogSink } from '@/common/log';
import type { CanvasNodeData } from '../records';
import { createCanvasHistory } from './canvasHistory';
import { noteOwnMoves } from './ownWrites';

const picture = (letter: string) => `data:image/png;base64,${letter.repeat(9000)}`;

const idsOf = (canvas: ReturnType<typeof openCanvas>) => canvas.document.nodes.map(({ id }) => id);

describe('the history', () => {
  it('records a state once, and nothing can be redone after a record', () => {
    const canvas = openCanvas([node('a')]);
    canvas.edit('a', { name: 'x' });
    canvas.undo();
    expect(canvas.history.canRedo).toBe(true);
    canvas.history.recordHistory();
    canvas.history.recordHistory();
    expect(canvas.history.history).toHaveLength(1);
    expect(canvas.history.canRedo).toBe(false);
  });

  it('leaves what lies below its floor alone', () => {
    const canvas = openCanvas([node('a')]);
    canvas.edit('a', { name: 'kept' });
    canvas.history.setUndoFloor(5);
    canvas.edit('a', { name: 'taken back' });
    canvas.undo();
    canvas.undo();
    expect(canvas.find('a').data.name).toBe('kept');
    expect(canvas.history.undoFloor).toBe(1);
  });

  it('brings deleted nodes and their connections back, a group before its members', () => {
    const canvas = openCanvas(
      [group('frame'), node('inside', {}, { parentId: 'frame' }), node('out'), node('last')],
      [connect('out', 'last')],
    );
    canvas.remove(['frame', 'out']);
    expect(canvas.find('inside').parentId).toBeNull();
    canvas.undo();
    expect(idsOf(canvas)).toEqual(['frame', 'inside', 'out', 'last']);
    expect(canvas.find('inside').parentId).toBe('frame');
    expect(canvas.document.connections).toHaveLength(1);
    canvas.redo();
    expect(idsOf(canvas)).toEqual(['inside', 'last']);
    expect(canvas.document.connections).toEqual([]);
  });

  it('brings references back in their order, so that a first frame stays the first', () => {
    const ids = ['first', 'middle', 'last'];
    const canvas = openCanvas(
      [...ids, 'film'].map(id => node(id)),
      ids.map(id => connect(id, 'film')),
    );
    const references = () => canvas.document.connections.map(({ source }) => source);
    canvas.remove(['first']);
    canvas.disconnect('c-middle-film');
    canvas.undo();
    expect(references()).toEqual(['middle', 'last']);
    canvas.undo();
    expect(references()).toEqual(ids);
    canvas.redo();
    canvas.redo();
    expect(references()).toEqual(['last']);
    canvas.undo();
    canvas.undo();
    expect(references()).toEqual(ids);
  });

  it('takes a created node away and brings it back under its id', () => {
    const canvas = openCanvas();
    const id = canvas.place({ prompt: 'a cat' });
    canvas.undo();
    expect(canvas.document.nodes).toEqual([]);
    canvas.redo();
    expect(canvas.find(id).data.prompt).toBe('a cat');
  });

  it('keeps embedded pictures out of its entries and loses none', () => {
    const canvas = openCanvas([node('a', { image: picture('A') })]);
    canvas.edit('a', { image: picture('B') });
    expect(JSON.stringify(canvas.history.history)).not.toContain('AAAA');
    canvas.remove(['a']);
    canvas.undo();
    expect(canvas.find('a').data.image).toBe(picture('B'));
    canvas.undo();
    expect(canvas.find('a').data.image).toBe(picture('A'));
    canvas.redo();
    expect(canvas.find('a').data.image).toBe(picture('B'));
  });

  it('takes away what came later with the node that it belongs to, and with no other step', () => {
    const canvas = openCanvas([node('film')]);
    const text = canvas.place();
    canvas.edit('film', { name: 'x' });
    canvas.edit('film', { name: 'y' });
    canvas.undo();
    const added = { nodes: [node('frame')], connections: [connect('film', 'frame')] };
    canvas.document.change({ nodes: nodes => [...nodes, ...added.nodes], connections: added.connections });
    canvas.history.joinCreation(text, added);
    const all = ['film', text, 'frame'];
    canvas.redo();
    expect(idsOf(canvas)).toEqual(all);
    canvas.undo();
    canvas.undo();
    expect([canvas.find('film').data.name, idsOf(canvas)]).toEqual([undefined, all]);
    canvas.undo();
    expect([idsOf(canvas), canvas.document.connections]).toEqual([['film'], []]);
    canvas.redo();
    expect([idsOf(canvas), canvas.document.connections]).toEqual([all, added.connections]);
  });

  it('refuses to record a canvas that is too large, warns once, and still undoes it', () => {
    const canvas = openCanvas([node('a', { workflow: 'x'.repeat(5000) })]);
    const history = createCanvasHistory({ document: canvas.document, sizeLimit: 2000 });
    const warnings = vi.fn();
    const stop = addLogSink(warnings);
    vi.spyOn(console, 'warn').mockReturnValue();
    history.recordNodeMutationHistory({
      beforeNodes: [],
      afterNodes: [...canvas.document.nodes],
      beforeConnections: [],
      afterConnections: [],
    });
    for (let attempt = 0; attempt < 10; attempt++) history.recordHistory();
    stop();
    expect(warnings.mock.calls.map(([, , message]) => message)).toEqual([
      '历史数据过大(0.01 MB)，已跳过本次记录',
    ]);
    expect(history.history).toHaveLength(1);
    history.handleUndo();
    history.handleRedo();
    expect(idsOf(canvas)).toEqual(['a']);
  });
});

type Canvas = ReturnType<typeof openCanvas>;

/** A film is made in the place of an older one. */
const begin = (canvas: Canvas) =>
  canvas.edit('film', { status: 'loading', loadingStartedAt: 2, video: undefined, prompt: 'new' });

const steps: Record<string, (canvas: Canvas) => unknown> = {
  'words in the same node': canvas => canvas.edit('film', { name: 'x' }),
  'words in another node': canvas => canvas.edit('other', { name: 'x' }),
  'a new node': canvas => canvas.place(),
  'a line': canvas => canvas.connect('other', 'film'),
  'a move': canvas => canvas.moveBy(['film', 'other'], { x: 50, y: 0 }),
  'a group': canvas => canvas.group(['film', 'other']),
  'a deck': canvas => canvas.fold('film', ['other']),
  'a deletion': canvas => canvas.remove(['other']),
};
const moments = ['step', 'undo', 'redo', 'nothing else'] as const;

describe.each(Object.entries(steps))('undoing %s', (_, step) => {
  it.each(moments.flatMap(task => moments.slice(moments.indexOf(task)).map(end => [task, end] as const)))(
    'leaves a run alone that is accepted before %s and ends before %s',
    (task, end) => {
      const canvas = openCanvas([
        node('film', { status: 'success', loadingStartedAt: 1, video: 'asset://old', prompt: 'old' }),
        node('other'),
      ]);
      begin(canvas);
      function happen(moment: (typeof moments)[number]) {
        if (moment === task) canvas.receive('film', { taskId: 'kling:1' });
        if (moment !== end) return;
        canvas.receive('film', { status: 'success', video: 'https://cdn/new', taskId: undefined });
        canvas.receive('film', { video: 'asset://new' });
      }
      happen('step');
      const before = canvas.document.nodes.map(({ data: { name } }) => name);
      step(canvas);
      const after = canvas.document.nodes.map(({ data: { name } }) => name);
      happen('undo');
      canvas.undo();
      expect(canvas.document.nodes.map(({ data: { name } }) => name)).toEqual(before);
      happen('redo');
      canvas.redo();
      expect(canvas.document.nodes.map(({ data: { name } }) => name)).toEqual(after);
      happen('nothing else');
      const made = { status: 'success', video: 'asset://new', prompt: 'new' };
      expect(canvas.find('film').data).toMatchObject(made);
      expect(canvas.find('film').data).not.toHaveProperty('taskId');

      // The step that has begun the run brings back what was there, and redo what was paid for.
      canvas.undo();
      canvas.undo();
      expect(canvas.find('film').data).toMatchObject({ video: 'asset://old', prompt: 'old' });
      canvas.redo();
      expect(canvas.find('film').data).toMatchObject(made);
    },
  );
});

it.each<[begun: CanvasNodeData, done: CanvasNodeData]>([
  [
    { status: 'loading', loadingStartedAt: 3 },
    { status: 'success', video: 'asset://made' },
  ],
  [{ layerStack: { status: 'splitting' } }, { layerStack: { status: 'ready' } }],
  [{ layerEdit: { atWork: 'layers' } }, { layerEdit: undefined }],
])('what is under way stays, and the steps before it can be undone: %o', (begun, done) => {
  const canvas = openCanvas([node('text')]);
  canvas.edit('text', { name: 'x' });
  const made = canvas.place(begun);
  expect(canvas.undo()).toBeDefined();
  expect(canvas.find('text').data).not.toHaveProperty('name');
  expect(canvas.undo()).toBeUndefined();
  canvas.receive(made, done);
  expect(canvas.undo()).toBeDefined();
  expect(idsOf(canvas)).toEqual(['text']);
  canvas.place({ status: 'loading', loadingStartedAt: 4, importProgress: 0 });
  expect(canvas.undo()).toBeDefined();
  expect(idsOf(canvas)).toEqual(['text']);
});

it('what was undone while a later run was under way stays undone once the run is undone too', () => {
  const canvas = openCanvas([node('film'), node('text'), node('photo')], [connect('photo', 'text')]);
  canvas.edit('text', { name: 'x' });
  canvas.remove(['photo']);
  canvas.edit('film', { prompt: 'first' });
  canvas.edit('film', { prompt: 'second' });
  begin(canvas);
  const shown = () => [
    idsOf(canvas).sort(),
    canvas.document.connections.length,
    canvas.find('text').data.name,
  ];
  canvas.undo();
  expect(shown()).toEqual([['film', 'photo', 'text'], 1, 'x']);
  canvas.undo();
  const undone = [['film', 'photo', 'text'], 1, undefined];
  canvas.receive('film', { status: 'success', video: 'asset://made' });
  for (const prompt of ['new', 'second', 'first', undefined]) {
    expect([canvas.find('film').data.prompt, shown()]).toEqual([prompt, undone]);
    canvas.undo();
  }
  for (const prompt of ['first', 'second', 'new']) {
    canvas.redo();
    expect([canvas.find('film').data.prompt, shown()]).toEqual([prompt, undone]);
  }
  canvas.redo();
  canvas.redo();
  expect(shown()).toEqual([['film', 'text'], 0, 'x']);
});

it("undone under a run, a group leaves that node where it is seen, and a move isn't made again later", () => {
  const canvas = openCanvas([node('film', {}, { at: [500, 300] }), node('other')]);
  canvas.moveBy(['film'], { x: 40, y: 0 });
  canvas.group(['film', 'other']);
  begin(canvas);
  canvas.undo();
  expect([idsOf(canvas).sort(), canvas.find('film').parentId]).toEqual([['film', 'other'], null]);
  expect(canvas.find('film').position).toEqual({ x: 540, y: 300 });
  canvas.undo();
  canvas.receive('film', { status: 'success', video: 'asset://made' });
  canvas.undo();
  expect([canvas.find('film').data.video, canvas.find('film').position]).toEqual([
    undefined,
    { x: 500, y: 300 },
  ]);
  expect(canvas.history.canUndo).toBe(false);
});

it('an older medium comes back as it was, and the newer one with all that has come for it', () => {
  const canvas = openCanvas([node('a', { image: 'asset://old', loadingStartedAt: 1 })]);
  canvas.receive('a', { status: 'loading', loadingStartedAt: 5 });
  canvas.receive('a', { status: undefined, loadingStartedAt: 1 });
  canvas.edit('a', { image: 'blob:new' });
  canvas.receive('a', { image: 'asset://new', thumbnail: 'asset://small' });
  canvas.undo();
  expect(canvas.find('a').data).toMatchObject({ image: 'asset://old' });
  expect(canvas.find('a').data).not.toHaveProperty('thumbnail');
  canvas.redo();
  expect(canvas.find('a').data).toMatchObject({ image: 'asset://new', thumbnail: 'asset://small' });
});

it('a node that has made way by itself stays where it is when moves of the hand are undone', () => {
  const canvas = openCanvas([node('a'), node('b')]);
  for (const x of [500, 900]) {
    canvas.moveBy(['a'], { x: 10, y: 0 });
    const before = canvas.document.nodes;
    canvas.document.setNodes(nodes =>
      nodes.map(each => (each.id === 'b' ? { ...each, position: { x, y: 0 } } : each)),
    );
    noteOwnMoves(before, canvas.document.nodes);
  }
  canvas.moveBy(['a'], { x: 10, y: 0 });
  for (const x of [20, 10, 0]) {
    canvas.undo();
    expect([canvas.find('a').position.x, canvas.find('b').position.x]).toEqual([x, 900]);
  }
});
