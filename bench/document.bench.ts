/**
 * What editing costs on a canvas of 5,000 nodes and 8,000 connections: each command with its record in the history, and
 * its undo and redo. One frame (16 ms) is the limit for the slowest twentieth.
 */
import { connect, group, node } from '@tests/builders/canvas';
import { openCanvas } from '@tests/builders/openCanvas';
import { sameNodesIgnoringTransient } from '@/canvas/model/contentChange';
import { collectFoldCandidates } from '@/canvas/model/folds/candidates';
import { withCollapsedFoldHostSize } from '@/canvas/model/folds/deckCard';
import { normalizeFoldState } from '@/canvas/model/folds/foldLinks';
import { checkMultiStackMerge } from '@/canvas/model/folds/mergeCheck';
import { normalizeParentNodeOrder } from '@/canvas/model/geometry';
import { reconcileOriginalityLedger } from '@/canvas/model/originality/ledger';
import type { CanvasNode } from '@/canvas/model/records';
import { selectExactly } from '@/canvas/model/selection';
import { median, printVerdict } from './measure';

const frame = 16;
const runs = 100;
/**
 * Runs 0 to 19 are left out of the figures; the other 300 make three rounds of 100.
 */
const warmUp = 20;
const columns = 80;

/**
 * Fifty groups and 4,950 nodes make 5,000. The commands below rely on the layout: the first 200
 * nodes are members of groups, four in each, and the folds lie between n300 and n1294, so nodes
 * from n2000 on are in neither.
 */
function openLargeProject() {
  const frames = Array.from({ length: 50 }, (_, index) => group(`g${index}`, { at: [index * 1600, -2000] }));
  const nodes = Array.from({ length: 4950 }, (_, index) => {
    const place = [(index % columns) * 400, Math.floor(index / columns) * 400] as [number, number];
    const refNodeIds = index > 0 ? [`n${index - 1}`] : [];
    const data = { image: `asset://${index}`, prompt: `shot ${index}, wide angle`, refNodeIds };
    return node(`n${index}`, data, { at: place, ...(index < 200 && { parentId: `g${index % 50}` }) });
  });
  // The slice comes before the filter, so n1, n11, n21 and so on start new chains. That gives
  // 4,454 connections within chains and leaves 3,546 that lead 100 nodes on.
  const chains = nodes.slice(1).filter((_, index) => index % 10 !== 0);
  const connections = [
    ...chains.map(({ id }) => connect(`n${Number(id.slice(1)) - 1}`, id)),
    ...Array.from({ length: 8000 - chains.length }, (_, index) => connect(`n${index}`, `n${index + 100}`)),
  ];
  const canvas = openCanvas([...frames, ...nodes], connections);
  // n300 takes n301 to n304, n310 takes n311 to n314, and so on up to n1290: a hundred folds.
  for (let host = 300; host < 1300; host += 10) {
    canvas.fold(
      `n${host}`,
      [1, 2, 3, 4].map(step => `n${host + step}`),
    );
  }
  // Without this, the steps of the setup would stay in the history that the commands are measured
  // with.
  canvas.history.clearHistory();
  return canvas;
}

/**
 * Fits synchronous work: a promise that the work returns is not waited for.
 */
function timeOf(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

/** The time that 95 of 100 runs stay below, in the middle one of three rounds. */
function slowest(times: readonly number[]): number {
  // The rounds are runs 20 to 119, 120 to 219 and 220 to 319. Slicing copies, so the sort below
  // leaves the caller's times in their order. Index 95 is the 96th of 100 sorted times.
  const rounds = Array.from({ length: 3 }, (_, round) => times.slice(warmUp + round * runs).slice(0, runs));
  return median(rounds.map(round => round.sort((a, b) => a - b)[Math.floor(runs * 0.95)] as number));
}

const everyRun = Array.from({ length: warmUp + 3 * runs }, (_, run) => run);

const canvas = openLargeProject();
const { document } = canvas;

const reference = slowest(
  everyRun.map(() =>
    timeOf(() => [
      document.nodes.map(item => ({ ...item })),
      document.connections.map(item => ({ ...item })),
    ]),
  ),
);

function report(name: string, times: Record<string, readonly number[]>) {
  const figures = Object.entries(times).map(([label, all]) => {
    const time = slowest(all);
    return `${label} ${(time / reference).toFixed(2)} × (${time.toFixed(1)} ms)`;
  });
  // The verdict goes by milliseconds; the multiple of the reference is printed but not judged.
  const holdsLimit = Object.values(times).every(all => slowest(all) <= frame);
  printVerdict(`${name}: ${figures.join(', ')} (limit ${frame} ms)`, holdsLimit);
}

console.log(`Reference: a plain copy of both lists (${reference.toFixed(1)} ms)`);

const free = (run: number) => `n${2000 + run}`;
const some = (count: number, from = 2000) => Array.from({ length: count }, (_, index) => `n${from + index}`);

const commands: Record<string, (run: number) => unknown> = {
  'place a node': run => canvas.place({ prompt: 'new' }, free(run)),
  connect: run => canvas.connect(free(run), `n${3000 + run}`),
  'edit a field': run => canvas.edit(free(run), { name: `name ${run}` }),
  'move 500 nodes': run => canvas.moveBy(some(500), { x: run + 1, y: 0 }),
  group: run => canvas.group([free(run), `n${3000 + run}`]),
  // Run 50 ungroups g0 again, which works because the undo after each run has brought the group
  // back.
  ungroup: run => canvas.ungroup(`g${run % 50}`),
  fold: run => canvas.fold(free(run), some(100, 3000)),
  // Run 0 unfolds n300 and run 99 n1290; run 100 starts again at n300.
  unfold: run => canvas.unfold(`n${300 + (run % 100) * 10}`),
  'stack folds': () => canvas.stack(['n300', 'n310', 'n320']),
  'duplicate with all that feeds it': run => canvas.duplicate(free(run)),
  'paste 100 nodes': run => canvas.paste(some(100), { x: -9000, y: run }),
  'remove 100 nodes': run => canvas.remove(some(100, 2000 + run)),
};

for (const [name, command] of Object.entries(commands)) {
  const steps = everyRun.map(run => {
    const times = [timeOf(() => command(run)), timeOf(canvas.undo), timeOf(canvas.redo)];
    // The redo has put the change back, so this untimed undo gives the next run the same canvas.
    canvas.undo();
    return times;
  });
  const column = (index: number) => steps.map(times => times[index] as number);
  report(name, { do: column(0), undo: column(1), redo: column(2) });
}

/**
 * A pass without a ledger makes the one that the check below brings up to date. A fixed id and
 * time keep repeated runs alike.
 */
const { ledger } = reconcileOriginalityLedger({
  ledger: null,
  nodes: document.nodes,
  makeId: () => 'id',
  now: 1,
});

/** What runs on every change of the canvas. Each run sees lists of its own, as after a change. */
const checks: Record<string, (nodes: CanvasNode[]) => unknown> = {
  'select 500 nodes': nodes => selectExactly(nodes, some(500)),
  'check all folds': nodes => normalizeFoldState(nodes),
  'draw folds as cards': nodes => withCollapsedFoldHostSize(nodes),
  'order groups before their members': nodes => normalizeParentNodeOrder(nodes),
  'look for something to save': nodes =>
    sameNodesIgnoringTransient(
      nodes,
      nodes.map(item => ({ ...item })),
    ),
  'choose what to fold': nodes => collectFoldCandidates(['n2000'], 'related', nodes, document.connections),
  'check whether folds can be stacked': nodes =>
    checkMultiStackMerge(['n300', 'n310'], nodes, document.connections),
  'bring the originality ledger up to date': nodes =>
    reconcileOriginalityLedger({ ledger, nodes, makeId: () => 'id', now: 1 }),
};

for (const [name, check] of Object.entries(checks)) {
  const times = everyRun.map(() => {
    // Copied before the clock starts. The node objects are the document's own; just the list is
    // new to the check.
    const nodes = [...document.nodes];
    return timeOf(() => check(nodes));
  });
  report(name, { takes: times });
}
