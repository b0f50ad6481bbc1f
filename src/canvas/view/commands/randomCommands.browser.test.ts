/*
 * Plays a long run of pseudo-random editing commands on a small canvas and compares snapshots
 * taken around each one. A command that changes the snapshot must be taken back by one undo and
 * restored by one redo. Each snapshot also checks that connections and parents point at existing
 * nodes. The seed is fixed, so a failing run can be repeated.
 */
import { connect, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { connectEdge } from '@/canvas/model/commands/edges';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { nodeDisplaySize } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas, undoRouter } from '@/canvas/model/openHistory';
import { takeShape } from '../results/takeShape';
import { editCommands } from './editCommands';
import { groupingCommands } from './groupingCommands';
import { runCommand, type UserCommand } from './userCommands';

const { copy, paste, duplicate, delete: remove } = editCommands;
const commands: UserCommand[] = [copy, paste, duplicate, remove, ...Object.values(groupingCommands)];

/** All that undo must give back, after checking that nothing hangs loose. */
function soundCanvas() {
  const { nodes, connections, nodeIds } = openDocument;
  // A parent must not only exist but stand before its children in the node order, hence the slice
  // up to the child's own place.
  const loose = [
    ...connections.filter(({ source, target }) => !nodeIds.includes(source) || !nodeIds.includes(target)),
    ...nodes.filter(({ parentId }, at) => parentId && !nodeIds.slice(0, at).includes(parentId)),
  ];
  expect(loose).toEqual([]);
  // Sorted, so that a mere change of order does not count as a change.
  return [
    ...nodes.map(node =>
      JSON.stringify([node.id, node.position, nodeDisplaySize(node), node.parentId ?? null]),
    ),
    ...connections.map(({ id }) => id),
  ].sort();
}

/**
 * The text before the first comma: `["n0"` for a node, the whole id for a connection that has no
 * comma in it. It only has to match between snapshots.
 */
const idOf = (item: string) => item.split(',')[0] ?? '';

const shapes = [
  [533, 300],
  [300, 533],
  [640, 274],
  [300, 300],
].map(([width = 0, height = 0]) => ({ width, height }));

test('each of three hundred random commands is one step, and leaves nothing loose', () => {
  let seed = 7;
  function below(count: number) {
    // The product stays far below 2^53, so the arithmetic is exact. The first draw is 7 * 48271 =
    // 337897, and `below(12)` then gives 1.
    seed = (seed * 48271) % 2147483647;
    return seed % count;
  }
  // On an empty canvas the remainder is NaN, the lookup finds nothing, and the id is an empty
  // string.
  const anyId = () => openDocument.nodeIds[below(openDocument.nodeIds.length)] ?? '';
  const nodes = Array.from({ length: 12 }, (_, at) => node(`n${at}`, {}, { at: [at * 350, (at % 3) * 350] }));
  installCanvas({ nodes, connections: [connect('n0', 'n1')] });
  selectNodes(['n0']);
  // Copied up front, so that a paste drawn before any copy has something to insert.
  runCommand(copy);

  let steps = 0;
  for (let turn = 0; turn < 300; turn++) {
    // Connected before the first snapshot, so the new line is not counted as part of the command
    // under test.
    connectEdge(anyId(), anyId());
    const before = soundCanvas();
    const ids = Array.from({ length: 1 + below(3) }, anyId);
    selectNodes(ids);
    const target = { node: openDocument.node(ids[0] ?? ''), point: { x: below(4000), y: below(1000) } };
    runCommand(commands[below(commands.length)] ?? copy, target);
    const after = soundCanvas();
    // A command that changed nothing, such as a copy, has no step of its own; an undo here would
    // take back an earlier one.
    if (after.join() === before.join()) continue;
    steps++;
    undoRouter.handleUndo();
    expect(soundCanvas()).toEqual(before);
    undoRouter.handleRedo();
    expect(soundCanvas()).toEqual(after);

    // A result comes in another shape, and what makes way for it is no part of the step.
    takeShape(anyId(), shapes[below(shapes.length)] ?? newNodeSize);
    const settled = soundCanvas();
    undoRouter.handleUndo();
    // Items that the command left alone. Undoing the command must leave them as `takeShape`
    // settled them, even where they moved to make room.
    const untouched = new Set(before.filter(item => after.includes(item)).map(idOf));
    expect(soundCanvas().filter(item => untouched.has(idOf(item)))).toEqual(
      settled.filter(item => untouched.has(idOf(item))),
    );
    undoRouter.handleRedo();
    expect(soundCanvas()).toEqual(settled);
  }
  // Keeps the test from passing on a run in which most commands did nothing.
  expect(steps).toBeGreaterThan(150);
});
