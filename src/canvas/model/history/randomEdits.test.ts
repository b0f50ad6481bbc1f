import { isDeepStrictEqual } from 'node:util';
import { connect, node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { seededRandom } from '@tests/builders/seededRandom';
import { describe, expect, it } from 'vitest';
import { normalizeParentNodeOrder } from '../geometry';
import { withData, withoutUndefined } from '../nodeData';
import type { CanvasConnection, CanvasNode } from '../records';

type Canvas = ReturnType<typeof openCanvas>;

const picture = (letter: string) => `data:image/png;base64,${letter.repeat(9000)}`;

function editAtRandom(canvas: Canvas, random: () => number) {
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)] as Item;
  const far = () => ({ x: Math.round(random() * 5000), y: Math.round(random() * 5000) });
  const visible = canvas.document.nodes.filter(({ hidden }) => !hidden);
  const groups = visible.filter(({ type }) => type === 'group').map(({ id }) => id);
  const hosts = visible.filter(({ data }) => data.foldStack).map(({ id }) => id);
  const free = visible
    .filter(({ type, parentId, data }) => type !== 'group' && !parentId && !data.foldStack)
    .map(({ id }) => id);
  const [first, ...others] = [...new Set([pick(free), pick(free), pick(free)])] as [string, ...string[]];

  const edits = [
    () => canvas.place({ prompt: `${random()}` }, first),
    () => canvas.connect(first, pick(free)),
    () => canvas.disconnect(pick(canvas.document.connections).id),
    () => canvas.edit(first, { image: picture(pick(['A', 'B', 'C'])) }),
    () => canvas.edit(first, { name: `${random()}` }),
    () => canvas.moveBy([first, ...others, ...hosts], far()),
    () => canvas.group([first, ...others]),
    () => groups.length > 0 && canvas.ungroup(pick(groups)),
    () => others.length > 0 && canvas.fold(first, others),
    () => hosts.length > 0 && canvas.unfold(pick(hosts)),
    () => canvas.stack(hosts.slice(0, 3)),
    () => canvas.duplicate(pick([first, ...groups, ...hosts]), { scope: 'direct', keepFoldStacks: true }),
    () => canvas.paste([first, ...groups.slice(0, 1)], far()),
    () => canvas.remove([first, ...others, ...groups.slice(0, 1), ...hosts.slice(0, 1)]),
  ];
  pick(edits)();
}

/** What is saved of a node. Fields that are absent mean the same as their neutral values. */
function savedNode({ selected, dragging, hidden, parentId, ...rest }: CanvasNode) {
  return withoutUndefined({ ...rest, hidden: hidden || undefined, parentId: parentId ?? undefined });
}

interface State {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

/** The ids whose nodes or connections differ between two states. */
function differences(then: State, now: State): string[] {
  function compare<Item extends { id: string }>(a: Item[], b: Item[], saved: (item: Item) => unknown) {
    const [before, after] = [
      new Map(a.map(item => [item.id, item])),
      new Map(b.map(item => [item.id, item])),
    ];
    return [...new Set([...before.keys(), ...after.keys()])].filter(id => {
      const [one, other] = [before.get(id), after.get(id)];
      return one !== other && !(one && other && isDeepStrictEqual(saved(one), saved(other)));
    });
  }
  return [
    ...compare(then.nodes, now.nodes, savedNode),
    ...compare(then.connections, now.connections, connection => connection),
  ];
}

// A busy machine may take its time; the default limit is for small cases.
describe('two hundred mixed edits of a large project', { timeout: 60_000 }, () => {
  it.each([1, 2, 3])('are undone one by one and redone (seed %i)', seed => {
    const random = seededRandom(seed);
    const nodes = Array.from({ length: 2000 }, (_, index) =>
      node(`n${index}`, {}, { at: [(index % 50) * 400, Math.floor(index / 50) * 400] }),
    );
    const connections = nodes.slice(1).map(({ id }, index) => connect(`n${index}`, id));
    const canvas = openCanvas(nodes, connections);
    const state = () => ({ nodes: canvas.document.nodes, connections: canvas.document.connections });

    const states: State[] = [state()];
    while (states.length <= 200) {
      const { length } = canvas.history.history;
      editAtRandom(canvas, random);
      // A change that was protected already, since nothing had happened after the last record, joins its step.
      if (canvas.history.history.length === length) states.pop();
      states.push(state());
    }

    const check = (step: number, way: string) => {
      const message = `seed ${seed}, ${way} to step ${step}`;
      expect(differences(states[step] as State, state()), message).toEqual([]);
      const order = ({ nodes, connections }: State) => [...nodes, ...connections].map(({ id }) => id).join();
      expect(order(state()) === order(states[step] as State), message).toBe(true);
      expect(normalizeParentNodeOrder(canvas.document.nodes), message).toBe(canvas.document.nodes);
    };
    for (let step = 199; step >= 0; step--) {
      canvas.undo();
      check(step, 'undone');
    }
    expect(canvas.history.canUndo).toBe(false);
    for (let step = 1; step <= 200; step++) {
      canvas.redo();
      check(step, 'redone');
    }
  });
});

it('what workbenches write meanwhile is neither lost nor replaced by an older version', () => {
  const random = seededRandom(5);
  const nodes = Array.from({ length: 300 }, (_, index) => node(`n${index}`));
  const canvas = openCanvas(
    nodes,
    nodes.slice(1).map(({ id }, index) => connect(`n${index}`, id)),
  );
  const latest = new Map<string, number>();
  function work(version: number) {
    const { nodes, setNodes } = canvas.document;
    const { id } = nodes[Math.floor(random() * nodes.length)] as CanvasNode;
    latest.set(id, version);
    setNodes(all => all.map(item => (item.id === id ? withData(item, { comic: { version } }) : item)));
  }
  for (let step = 0; step < 600; step++) {
    const roll = random();
    if (roll < 0.4) canvas.undo();
    else if (roll < 0.6) canvas.redo();
    else editAtRandom(canvas, random);
    for (const { id, data } of canvas.document.nodes) {
      const version = latest.get(id);
      if (version) expect(data.comic, `${id} after step ${step}`).toEqual({ version });
    }
    work(step + 1);
  }
});

it.each([1, 2, 6, 24, 30])(
  'runs that begin and end between undo and redo leave no step behind (seed %i)',
  seed => {
    const random = seededRandom(seed);
    const nodes = Array.from({ length: 40 }, (_, index) => node(`n${index}`, { loadingStartedAt: 1 }));
    const connections = nodes.slice(1).map(({ id }, index) => connect(`n${index}`, id));
    const canvas = openCanvas(nodes, connections);
    const { document } = canvas;
    const state = () => ({ nodes: document.nodes, connections: document.connections });
    const start = state();

    function run(at: number) {
      const resting = document.nodes.filter(
        ({ type, data }) => type !== 'group' && data.status !== 'loading',
      );
      const { id } = resting[Math.floor(random() * resting.length)] as CanvasNode;
      canvas.edit(id, { status: 'loading', loadingStartedAt: at, image: undefined });
    }
    function finish() {
      for (const { id, data } of document.nodes)
        if (data.status === 'loading')
          canvas.receive(id, { status: 'success', image: `asset://${data.loadingStartedAt}` });
    }
    for (let turn = 2; turn < 300; turn++) {
      const roll = random();
      if (roll < 0.25) canvas.undo();
      else if (roll < 0.35) canvas.redo();
      else if (roll < 0.5) run(turn);
      else if (roll < 0.55) finish();
      else editAtRandom(canvas, random);
      const ids = new Set(document.nodes.map(({ id }) => id));
      const lost = document.nodes.filter(({ parentId }) => parentId && !ids.has(parentId));
      expect(lost, `members of no group after turn ${turn}`).toEqual([]);
    }
    finish();
    const end = state();
    const count = canvas.history.history.length;
    // What was made for a node that was gone arrives when it is back.
    const takeAll = (take: () => unknown) => {
      for (let step = 0; step < count; step++) {
        take();
        finish();
      }
    };
    takeAll(canvas.undo);
    expect(differences(start, state())).toEqual([]);
    takeAll(canvas.redo);
    expect(differences(end, state())).toEqual([]);
  },
);
