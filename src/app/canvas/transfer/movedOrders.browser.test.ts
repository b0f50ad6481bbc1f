/*
 * Moves a node between two real projects on a test disk and checks what becomes of the work
 * attached to it. Paid orders must follow the node to its new id, come back with an undo and leave
 * again with a redo. A node with a tool at work must stay until the tool has ended.
 */
import { node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { untilAborted } from '@/common/async';
import { answerQuestions, type Question } from '@/kit/dialogs/confirmDialog';
import { orderBook } from '@/orders/services';
import { startNodeWork } from '@/projects/nodeWork';
import { projectActions, projectManager } from '@/projects/services';
import { heldLocks } from '@/projects/work/soleWork';
import { confirmTransfer } from './confirmTransfer';

/** A project and its copy, whose node has the same id. The first one is open. */
async function openCopied({ staysHere = false } = {}) {
  onTestFinished(enterDesktopWithDisk().leave);
  // With staysHere only the question after the move is declined; the move itself is still
  // confirmed.
  const answer = ({ options, settle }: Question) =>
    settle(staysHere && options.title === '移动成功' ? 'cancel' : 'confirm');
  onTestFinished(answerQuestions(answer));
  async function createProject(projectName: string) {
    const id = (await projectActions.handleCreateProject(projectName)) ?? '';
    // Both projects hold a node "n", so the moved one can't keep its id in the copy.
    await projectManager.saveProject(id, { nodes: [node('n')], connections: [], projectName });
    return id;
  }
  const [origin, copy] = [await createProject('原'), await createProject('副本')];
  await projectActions.handleOpenProject(origin);
  const move = () => confirmTransfer({ mode: 'move', nodeIds: ['n'] }, { id: copy, name: '副本' }, () => {});
  return { origin, copy, move };
}

/**
 * Leaves an open order behind: send reports the task as accepted but returns no result, and
 * collecting it fails. The run rejects, while the order stays in the book with its task.
 */
async function orderFilm(projectId: string) {
  const film = { name: 'test.film', collect: () => Promise.reject(new Error('no answer')) };
  const made = orderBook.during(
    { projectId, id: 'n' },
    { signal: new AbortController().signal, isOwnKey: true },
    run =>
      run.order(film, {
        wish: 'a film',
        async send({ order, accepted }) {
          await order.leaves();
          await accepted('task');
          return undefined;
        },
      }),
  );
  await expect(made).rejects.toThrow('no answer');
}

test('what is paid for a node follows it into a copy of its project, where it gets another id', async () => {
  const { origin, copy, move } = await openCopied();
  await orderFilm(origin);
  await move();
  // The copy has its own "n", so the node with any other id is the one that arrived.
  const moved = (await projectManager.readLocalCopy(copy))?.nodes.find(({ id }) => id !== 'n');
  // An order moved by project alone, without the new id, would wrongly end up at the copy's own
  // "n".
  expect(await orderBook.openOrders({ projectId: copy, id: 'n' })).toEqual([]);
  expect(await orderBook.openOrders({ projectId: copy, id: moved?.id ?? '' })).toMatchObject([
    { task: 'task' },
  ]);
});

test('what is paid for a node comes back with it when its move is undone, and goes again with a redo', async () => {
  const { origin, move } = await openCopied({ staysHere: true });
  await orderFilm(origin);
  const open = () => orderBook.openOrders({ projectId: origin, id: 'n' });
  await move();
  // Needs no polling, because confirmTransfer waits for the orders before it settles.
  expect(await open()).toEqual([]);
  undoRouter.handleUndo();
  // The orders follow an undo or redo later, from a timer, so the book has to be polled.
  await expect.poll(open).toMatchObject([{ task: 'task' }]);
  undoRouter.handleRedo();
  await expect.poll(open).toEqual([]);
});

test('a node for which a tool is at work stays until that has ended', async () => {
  const { move } = await openCopied();
  // The inner promise never settles, so this work lasts until stop aborts its signal.
  const { stop, ended } = startNodeWork({ name: 'test', merge: () => undefined }, { nodeId: 'n' }, tools =>
    tools.whenPresent().then(() => untilAborted(tools.signal, new Promise(() => {}))),
  );
  // Waits until the work holds its lock; an earlier move could find the node free.
  await expect.poll(() => heldLocks(navigator.locks)).toContainEqual(expect.stringContaining('"test"'));
  await move();
  // The move has settled, yet the node is still here.
  expect(openDocument.nodeIds).toEqual(['n']);
  stop();
  await ended;
  // And the user follows it.
  await move();
  // The jump is confirmed this time, so the open document is now the copy: its own node and the
  // one that arrived.
  expect(openDocument.nodeIds).toHaveLength(2);
});
