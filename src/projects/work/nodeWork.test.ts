/*
 * Drives the node work of one or two pages through stops, deletions, moves, copies and refused
 * writes, on a document store and an outcome store whose rows the tests can read. A test lets work
 * land something, changes what its page shows, then checks the node, the rows or the running
 * piece. A page looks at canvas changes in a later timer turn, so tests wait a moment or poll
 * before they assert.
 */
import { node } from '@tests/builders/canvas';
import { memoryOutcomes } from '@tests/builders/outcomes';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createDocumentStore } from '@/canvas/model/documentStore';
import { createListeners } from '@/common/listeners';
import { createNodeWork } from './createNodeWork';
import { nodeWrites } from './nodeWrites';
import { createOutcomeStore } from './outcomeStore';
import type { NodeWorkKind, NodeWorkTools } from './records';

const kind = (options: Partial<NodeWorkKind<string>> = {}): NodeWorkKind<string> => ({
  name: 'test',
  // Appending makes order and repetition visible: landing "1", "2" and "3" gives "123", and an
  // outcome merged twice would show twice.
  merge: (data, text) => ({ prompt: `${data.prompt ?? ''}${text}` }),
  ...options,
});

/** A page with a project open, and work of these kinds on it. */
function openPage(...kinds: NodeWorkKind<string>[]) {
  const document = createDocumentStore({ nodes: [node('n'), node('other')] });
  const changes = createListeners();
  const { rows, persistence } = memoryOutcomes();
  const told = vi.fn();
  const moves = new BroadcastChannel('moved-nodes');
  // A channel left open would go on hearing the moves of later tests, which use the same name and
  // node ids.
  onTestFinished(() => moves.close());
  let projectId: string | undefined = 'p';
  let isReadonly = false;
  // Without `locks`, what counts as running rests on the page's own pieces, and `moveNodes` asks
  // for no locks in the new project.
  const work = createNodeWork({
    document,
    projectId: () => projectId,
    isReadonly: () => isReadonly,
    refusesEdits: () => false,
    onProjectChange: changes.add,
    onNews: () => () => {},
    store: createOutcomeStore({ persistence, announce: () => {}, onFailure: told, retryMs: 10 }),
    saveSoon: () => {},
    moves,
  });
  // An outcome whose kind is unknown can't be delivered, so the kinds come before the start.
  for (const one of kinds) work.registerNodeWork(one);
  work.start();
  return {
    ...work,
    document,
    rows,
    told,
    persistence,
    textOf: (id: string) => document.node(id)?.data.prompt,
    // The nodes are new and hold no text, so whatever text shows up afterwards has been delivered
    // since. The listeners are called last because they make the page read the outcomes of the
    // project set here.
    open(id: string | undefined, ids = ['n', 'other'], isLocked = false) {
      projectId = id;
      isReadonly = isLocked;
      document.setNodes(ids.map(nodeId => node(nodeId)));
      changes.call();
    },
  };
}

/**
 * Resolves on a stop instead of rejecting, so the run continues and may still land something. It
 * must be called before the stop, since a signal that is already aborted fires no more events.
 */
const untilStopped = ({ signal }: NodeWorkTools<string>) =>
  new Promise<void>(resolve => signal.addEventListener('abort', () => resolve()));

/** Work that has something for its node as soon as the test says so. */
function lateWork() {
  let finish = () => {};
  const isMade = new Promise<void>(resolve => {
    finish = resolve;
  });
  const run = async ({ land, signal }: NodeWorkTools<string>) => {
    await isMade;
    // A stopped run lands nothing, so "late" also proves that the work was not stopped on the way.
    if (!signal.aborted) await land('late');
  };
  return { run, finish };
}

/** Long enough for all that one window does by itself. Messages between windows may take longer. */
const aMoment = () => new Promise(resolve => setTimeout(resolve, 30));

// The expected pair says whether the work ended after its node was deleted, and after another
// project was opened. The copy shows a node "n" too, but the work belongs to "p", so leaving the
// project doesn't count as a deletion.
test.each([
  [undefined, [false, false]],
  ['node', [true, false]],
  ['project', [true, true]],
] as const)('work that ends with its %s', async (endsWith, expected) => {
  const ends = [];
  for (const leave of ['deletion', 'project'] as const) {
    const own = kind({ endsWith });
    const page = openPage(own);
    page.startNodeWork(own, { nodeId: 'n' }, untilStopped);
    await aMoment();
    if (leave === 'deletion') page.document.setNodes([node('other')]);
    else page.open('copy');
    await aMoment();
    ends.push(!page.findNodeWork(own, { nodeId: 'n', projectId: 'p' }));
  }
  expect(ends).toEqual(expected);
});

test('a piece runs once; after a stop the next one begins when the last has ended', async () => {
  const own = kind();
  const { startNodeWork, findNodeWork, textOf } = openPage(own);
  const runs: string[] = [];
  const run = (name: string) =>
    startNodeWork(own, { nodeId: 'n', part: 'x' }, async tools => {
      runs.push(`${name} begins`);
      await untilStopped(tools);
      await tools.land(name);
      runs.push(`${name} ends`);
    });
  const first = run('a');
  // The second call gets the piece that is under way, and its own function is never run: "b" is
  // missing from the runs and from the text.
  expect(run('b')).toBe(first);
  await aMoment();
  first.stop();
  expect(findNodeWork(own, { nodeId: 'n', part: 'x' })).toBeUndefined();
  // The first piece is stopped but still running here, so the new one waits for its `ended` before
  // it begins.
  const second = run('c');
  await first.ended;
  // "c" must have begun before it is stopped; a stop before that would skip its run altogether.
  await aMoment();
  second.stop();
  await second.ended;
  expect(runs).toEqual(['a begins', 'a ends', 'c begins', 'c ends']);
  expect(textOf('n')).toBe('ac');
});

test('what fails, or comes back without its work, doesn’t stay half-done', async () => {
  const own = kind({
    merge: (_data, loadingLabel) => ({ loadingLabel }),
    settle: ({ loadingLabel }, { isRunning }) =>
      loadingLabel && !isRunning() ? { loadingLabel: undefined, errorMessage: 'interrupted' } : undefined,
  });
  const { startNodeWork, document } = openPage(own);
  const work = startNodeWork(own, { nodeId: 'n' }, async ({ land }) => {
    await land('working');
    await aMoment();
    expect(document.node('n')?.data.loadingLabel).toBe('working');
    throw new Error('a fault in the workbench');
  });
  await work.ended;
  // Nobody works on the pasted node, so the look that finds it new settles it. "n" is settled when
  // its failed work ends, which `ended` doesn't wait for.
  document.setNodes(nodes => [...nodes, node('pasted', { loadingLabel: 'working' })]);
  await aMoment();
  for (const id of ['n', 'pasted']) expect(document.node(id)?.data.errorMessage).toBe('interrupted');
});

test('a file that was imported while its project was copied reaches the copy, too', async () => {
  const page = openPage();
  page.registerNodeWork(nodeWrites);
  page.open('copy');
  const left = { status: 'error', errorMessage: '上次导入未完成', loadingStartedAt: 1 } as const;
  page.document.setNodes([node('n', left)]);
  const write = { patch: { status: 'success', image: 'asset://a' }, startedAt: 1 };
  // The outcome is meant for "p" while "copy" is open, so it is only lent to the copy's node, and
  // its row stays for "p".
  await page.landOutcome(nodeWrites, { projectId: 'p', nodeId: 'n' }, write);
  await vi.waitFor(() =>
    expect(page.document.node('n')?.data).toMatchObject({ status: 'success', image: 'asset://a' }),
  );
});

test('outcomes of a queue wait in order, and it goes on when its node is there', async () => {
  const own = kind();
  const page = openPage(own);
  page.open('elsewhere');
  const steps: unknown[] = [];
  const { ended } = page.startNodeWork(
    own,
    { nodeId: 'n', projectId: 'p' },
    async ({ land, whenPresent }) => {
      for (const text of ['1', '2', '3']) await land(text);
      steps.push((await whenPresent()).prompt);
      await land('4');
    },
  );
  await aMoment();
  // This project has a node "n" as well, yet the three outcomes stay in the store and
  // `whenPresent` goes on waiting.
  expect([steps, page.textOf('n')]).toEqual([[], undefined]);
  page.open('p');
  await ended;
  expect([steps, page.textOf('n')]).toEqual([['123'], '1234']);
  // The saved nodes name all four outcomes in `landedWork`, which is what lets their rows go.
  page.confirmSaved('p', page.document.nodes);
  await aMoment();
  expect(page.rows.size).toBe(0);
});

test('what a full disk refuses is told once, and stored when there is room', async () => {
  const own = kind();
  const page = openPage(own);
  // Two refusals in a row, but the user is told once.
  page.persistence.put.mockRejectedValueOnce(new Error('full')).mockRejectedValueOnce(new Error('full'));
  await page.startNodeWork(own, { nodeId: 'n', projectId: 'closed' }, ({ land }) => land('paid')).ended;
  await expect.poll(() => [...page.rows.values()].map(({ outcome }) => outcome)).toEqual(['paid']);
  expect(page.told).toHaveBeenCalledTimes(1);
});

test.each([
  ['there', false, 'p', 'q'],
  ['here again once undo has brought it back', true, 'q', 'p'],
])('what is made for a node that was moved arrives %s', async (_, isUndone, without, having) => {
  const own = kind({ endsWith: 'node' });
  const page = openPage(own);
  const { run, finish } = lateWork();
  const work = page.startNodeWork(own, { nodeId: 'n' }, run);
  await aMoment();
  // The move is noted before the first `await` inside, so the deletion below doesn't count as one
  // and the work goes on despite `endsWith`.
  const moving = page.moveNodes(new Map([['n', 'n']]), 'p', 'q');
  page.document.setNodes([node('other')]);
  await moving;
  // A look must see the canvas without "n", or its return would not be noticed as an undo.
  await aMoment();
  if (isUndone) page.document.setNodes([node('n')]);
  await aMoment();
  expect(page.findNodeWork(own, { nodeId: 'n', projectId: having })).toBe(work);
  await page.forgetProject(without);
  finish();
  // The outcome has to land before "p" is opened again: a writable canvas that shows "n" is taken
  // for an undone move and would lead the work back.
  await work.ended;
  page.open(without);
  await aMoment();
  expect(page.textOf('n')).toBeUndefined();
  page.open(having);
  await expect.poll(() => page.textOf('n')).toBe('late');
});

test.each([
  ['follows it when another one moves it', 'q', false],
  ['follows it also where its old place is still looked at', 'q', true],
  ['stays with it when the move is undone there', 'p', false],
])('what one window makes for a node %s', async (_, projectId, isShown) => {
  const own = kind();
  const [maker, mover] = [openPage(own), openPage(own)];
  // Lets the first looks pass, which take "n" for a node that has just come and could cancel the
  // move.
  await aMoment();
  const { run, finish } = lateWork();
  const { ended } = maker.startNodeWork(own, { nodeId: 'n' }, run);
  const untilMakerHears = (of: string) => expect.poll(() => maker.projectNow('p', 'n')).toBe(of);
  maker.open('elsewhere');
  await mover.moveNodes(new Map([['n', 'n']]), 'p', 'q');
  mover.document.setNodes([node('other')]);
  await untilMakerHears('q');
  await aMoment();
  // The mover's look announces a move from "p" to "p", which makes the maker drop its entry, so
  // `projectNow` answers "p" again.
  if (projectId === 'p') mover.document.setNodes([node('n'), node('other')]);
  // Opened read-only, the old canvas still shows "n", but that doesn't undo the move.
  if (isShown) maker.open('p', ['n'], true);
  await aMoment();
  await untilMakerHears(projectId);
  finish();
  await ended;
  expect([...maker.rows.values()]).toMatchObject([{ projectId, outcome: 'late' }]);
});
