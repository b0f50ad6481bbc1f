/*
 * Drives the autosave with a real document store, a small stand-alone project store and fake
 * timers. Each test changes the canvas at chosen seconds and compares the seconds at which saves
 * began. Two delays explain the expected numbers: a save begins 2 s after the last change, and a
 * check every 30 s catches what was missed.
 */
import { connect, node } from '@tests/builders/canvas';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { createDocumentStore } from '@/canvas/model/documentStore';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import type { LoadBaseline, OpenProjectState } from '@/projects/open/openProject';
import type { ProjectListEntry } from '@/storage/projects/records';
import { startAutosave } from './autosave';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  // The store is shared by the tests; a gesture left active would put off the saves of the next
  // one.
  renderQualityStore.setGestureActive(false);
  vi.useRealTimers();
});

/** An open project with two nodes, as it was loaded, and the times (in s) at which it was saved since. */
function openCanvas({ mustSave = false, isSaved = true, saveMs = 0 } = {}) {
  const document = createDocumentStore({ nodes: [node('a'), node('b')] });
  // Holds the document's own lists, not copies: autosave takes a canvas for unchanged since
  // loading only if the lists are identical.
  const baselineOf = (projectId: string, mustSave = false): LoadBaseline => ({
    projectId,
    nodes: document.nodes,
    connections: document.connections,
    mustSave,
  });
  const entry = (id: string) => ({ id }) as ProjectListEntry;
  const openProject = createStore<Pick<OpenProjectState, 'project' | 'baseline'>>(() => ({
    project: entry('p1'),
    baseline: baselineOf('p1', mustSave),
  }));
  const start = Date.now();
  const saves: number[] = [];
  // Read at each call, so that a test can switch them midway.
  const flags = { isReadonly: false, isSaved };
  const autosave = startAutosave({
    document,
    openProject,
    save: async () => {
      saves.push((Date.now() - start) / 1000);
      if (saveMs > 0) await new Promise(resolve => setTimeout(resolve, saveMs));
      return flags.isSaved;
    },
    isReadonly: () => flags.isReadonly,
  });
  // Builds a new list with a new first node, since autosave relies on lists that are never changed
  // in place.
  const change = (patch: object) =>
    document.setNodes(([first, ...others]) => [{ ...first, ...patch } as never, ...others]);
  return {
    saves,
    flags,
    autosave,
    document,
    edit: () => change({ data: { mode: 'TEXT' } }),
    select: () => change({ selected: true }),
    // The clock serves as the position, so a drop at a later time also counts as a move.
    drag: (dragging: boolean) => change({ dragging, position: { x: Date.now(), y: 0 } }),
    open(projectId: string) {
      openProject.setState({ project: entry(projectId), baseline: baselineOf(projectId) });
    },
    /** Lets time pass up to this second after the opening. */
    until: (second: number) => vi.advanceTimersByTimeAsync(start + second * 1000 - Date.now()),
  };
}

it('saves two seconds after the last of several changes, and then leaves the project alone', async () => {
  const canvas = openCanvas();
  await canvas.until(10);
  expect(canvas.saves).toEqual([]);
  // The edits fall at 10, 11 and 12 s. Each restarts the pause, so the single save begins at 12 +
  // 2 = 14.
  for (const second of [11, 12, 13]) {
    canvas.edit();
    await canvas.until(second);
  }
  expect(canvas.autosave.hasUnsavedChanges('p1')).toBe(true);
  await canvas.until(100);
  expect(canvas.saves).toEqual([14]);
  expect(canvas.autosave.hasUnsavedChanges('p1')).toBe(false);

  canvas.document.setConnections([connect('a', 'b')]);
  await canvas.until(103);
  expect(canvas.saves).toEqual([14, 102]);
});

it('knows what is saved also when saves overlap', async () => {
  // The first save runs from 2 to 5.5 s, the second from 5 to 8.5 s. At 6 s only the first has
  // ended, and it holds the content from before the edit at 3 s; at 9 s the second has stored that
  // too.
  const canvas = openCanvas({ saveMs: 3500 });
  canvas.edit();
  await canvas.until(3);
  canvas.edit();
  await canvas.until(6);
  expect(canvas.autosave.hasUnsavedChanges('p1')).toBe(true);
  await canvas.until(9);
  expect(canvas.autosave.hasUnsavedChanges('p1')).toBe(false);
  await canvas.until(100);
  expect(canvas.saves).toEqual([2, 5]);
});

it('saves once what loading has mended', async () => {
  const canvas = openCanvas({ mustSave: true });
  await canvas.until(100);
  expect(canvas.saves).toEqual([2]);
});

it('lets a selection neither cancel nor put off the save of an edit', async () => {
  const canvas = openCanvas();
  canvas.edit();
  await canvas.until(1);
  canvas.select();
  await canvas.until(59);
  expect(canvas.saves).toEqual([2]);
});

it('waits for the drop, and up to ten seconds for the end of a gesture', async () => {
  const canvas = openCanvas();
  canvas.drag(true);
  await canvas.until(5);
  canvas.drag(false);
  await canvas.until(6);
  renderQualityStore.setGestureActive(true);
  await canvas.until(20);
  // The drop at 5 s starts the pause, which ends at 7 s during a gesture. The save then waits its
  // full ten seconds: 7 + 10 = 17.
  expect(canvas.saves).toEqual([17]);
});

it('tries again what failed', async () => {
  const canvas = openCanvas({ isSaved: false });
  canvas.edit();
  await canvas.until(61);
  canvas.flags.isSaved = true;
  await canvas.until(200);
  // The first try comes after the pause, the others from the check every 30 s. The one at 90 s
  // succeeds, so there is none at 120 s.
  expect(canvas.saves).toEqual([2, 30, 60, 90]);
});

it('saves nothing while the project is read-only, and nothing of the one that was left', async () => {
  const canvas = openCanvas();
  canvas.flags.isReadonly = true;
  canvas.edit();
  await canvas.until(40);
  canvas.flags.isReadonly = false;
  canvas.edit();
  await canvas.until(41);
  // The edit at 40 s would be saved at 42 s. Opening another project at 41 s cancels that, because
  // the canvas then belongs to p2 and counts as loaded.
  canvas.open('p2');
  await canvas.until(200);
  canvas.autosave.stop();
  canvas.edit();
  await canvas.until(300);
  expect(canvas.saves).toEqual([]);
});
