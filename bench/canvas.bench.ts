/**
 * The built studio's canvas with 5,000 nodes (2,000 of them pictures) and 8,000 connections, against the bare node-graph
 * kit with culling: the 95th percentile of the frames' times while a hand pans, zooms and drags.
 */

import { goHome, openProjectWith, projectItem } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import type { CanvasViewport } from '@/canvas/model/records';
import { openPage, writeBareKitPage } from './canvas/pages';
import { idAt, makeLargeProject, viewportAt } from './canvas/project';
import { compareTimes, printVerdict } from './measure';
import { startStudio } from './studio';

const reference = 'the bare node-graph kit';
const workingView = viewportAt(20, 20, 0.6);
const wholeView = { ...viewportAt(0, 0, 0.03), x: 190, y: 50 };
const grabbed = { id: idAt(21, 21), centre: { x: 21 * 400 + 150, y: 21 * 400 + 150 } };
const block = (columns: number, rows: number) =>
  Array.from({ length: columns * rows }, (_, index) =>
    idAt(20 + (index % columns), 20 + Math.floor(index / columns)),
  );

/** Sets the scene in either page. */
async function stage(page: Page, viewport: CanvasViewport, nodeIds: string[]) {
  await page.evaluate(
    async ({ viewport, nodeIds }) => {
      if (globalThis.bareKit) {
        bareKit.setViewport(viewport);
        bareKit.select(nodeIds);
      } else {
        TavrelDeveloper?.document.setViewport({ ...viewport });
        window.dispatchEvent(new CustomEvent('orvex_select_nodes', { detail: { nodeIds } }));
      }
      await benchHand.settle();
    },
    { viewport, nodeIds },
  );
}

/** Through the grabbed node alone: a selection can't be set to nothing, and goes node by node. */
function deselect(page: Page) {
  return page.evaluate(nodeId => {
    window.dispatchEvent(new CustomEvent('orvex_select_nodes', { detail: { nodeIds: [nodeId] } }));
    window.dispatchEvent(new CustomEvent('orvex_deselect_node', { detail: { nodeId } }));
    return benchHand.settle();
  }, grabbed.id);
}

async function compareGestures(
  pages: { ours: Page; theirs: Page },
  where: string,
  viewport: CanvasViewport,
  plan: { moves: number; rounds: number; limit: number; panPixels: number },
) {
  const { moves, rounds, limit, panPixels } = plan;
  const at = {
    x: grabbed.centre.x * viewport.zoom + viewport.x,
    y: grabbed.centre.y * viewport.zoom + viewport.y,
  };
  const drag = `drag(${moves}, '${grabbed.id}', ${JSON.stringify(at)})`;
  const gestures = [
    ['panning', `pan(${moves}, ${panPixels})`, [grabbed.id]],
    ['zooming', `zoom(${moves}, 10)`, [grabbed.id]],
    ['dragging 1 node', drag, [grabbed.id]],
    ['dragging 500 nodes', drag, block(25, 20)],
  ] as const;
  for (const [name, gesture, selected] of gestures) {
    const timeIn = (page: Page) => async () => {
      await stage(page, viewport, [...selected]);
      const time = await page.evaluate<number>(`benchHand.${gesture}`);
      // The lights on a selected node's connections would go on running, at the cost of the kit's turn.
      if (page === pages.ours) await deselect(page);
      return time;
    };
    await compareTimes({
      name: `canvas: ${name} ${where}`,
      reference,
      ours: timeIn(pages.ours),
      theirs: timeIn(pages.theirs),
      limit,
      rounds,
    });
  }
}

/** From the moment that the page has the project's lists. */
async function timeOurFirstPaint(page: Page, project: string): Promise<number> {
  await goHome({ page });
  const time = page.evaluate(
    () =>
      new Promise<number>(resolve => {
        const stop = TavrelDeveloper?.document.subscribe('nodeIds', () => {
          stop?.();
          resolve(benchHand.untilPainted());
        });
      }),
  );
  await projectItem({ page }, project).click();
  return time;
}

async function checkProgress(page: Page) {
  const running = block(5, 4);
  await stage(page, viewportAt(20, 20, 0.45), [grabbed.id]);
  await page.evaluate(ids => {
    for (const id of ids) {
      const detail = { id, data: { status: 'loading', progress: 1 }, recordHistory: false };
      window.dispatchEvent(new CustomEvent('orvex_node_update', { detail }));
    }
  }, running);
  // The save that follows the change draws its badge: that must be over.
  await page.getByText('已保存').waitFor();
  await page.getByText('已保存').waitFor({ state: 'hidden' });
  const redrawn = await page.evaluate(ids => benchHand.reportProgress(ids), running);
  const others = redrawn.filter(id => !running.includes(id));
  printVerdict(
    `canvas: twenty nodes that report progress redraw ${redrawn.length - others.length} of themselves and ${others.length} other things (limit 0)`,
    redrawn.length > 0 && others.length === 0,
  );
}

const { folder, host, browser, stop } = await startStudio();
try {
  const project = await makeLargeProject(folder);
  const ours = await openPage(browser, folder, await host.address());
  const name = await openProjectWith({ page: ours, folder }, project);
  const pane = await ours.locator('.react-flow').boundingBox();
  if (!pane) throw new Error('The canvas is not on screen.');
  const theirs = await openPage(browser, folder, await writeBareKitPage(folder, pane));
  await theirs.evaluate(
    `bareKit.load(${JSON.stringify(project)}); bareKit.open(${JSON.stringify(workingView)})`,
  );
  await stage(ours, workingView, [grabbed.id]);

  await compareTimes({
    name: 'canvas: first paint',
    reference,
    ours: () => timeOurFirstPaint(ours, name),
    theirs: () =>
      theirs.evaluate(async viewport => {
        bareKit.close();
        await benchHand.settle();
        const time = benchHand.untilPainted();
        bareKit.open(viewport);
        return time;
      }, workingView),
    limit: 2,
    rounds: 5,
  });
  await compareGestures({ ours, theirs }, 'at working zoom', workingView, {
    moves: 100,
    rounds: 3,
    limit: 1.25,
    panPixels: 40,
  });
  // The kit takes up to seconds for each of these frames.
  await compareGestures({ ours, theirs }, 'with everything in view', wholeView, {
    moves: 20,
    rounds: 1,
    limit: 1,
    panPixels: 4,
  });
  await checkProgress(ours);
} finally {
  await stop();
}
