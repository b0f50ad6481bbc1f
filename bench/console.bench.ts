/** From a key press in a long prompt to its paint: in an empty project, and on a large canvas with runs under way. */

import { node } from '@tests/builders/canvas';
import { newPicture } from '@tests/journeys/mediaFiles';
import { logIn, openProjectWith, sandboxTasks } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import type { CanvasNode } from '@/canvas/model/records';
import type { LibraryItem } from '@/storage/library/records';
import { frameMs, timeTyping } from './keyPresses';
import { measureInTurns, printVerdict } from './measure';
import { startStudio } from './studio';

const mentions = 20;
const runs = 20;

/**
 * The tasks have to outlast the typing, or the large canvas would have no runs under way while it
 * is measured; hence an hour.
 */
const { folder, sandbox, host, browser, stop } = await startStudio({ taskSeconds: 3600 });
const { url } = await newPicture({ folder }, '海边');

/** Twenty assets of one picture, which a model counts as one reference. */
async function fillLibrary(page: Page) {
  const items = Array.from({ length: mentions }, (_, index): LibraryItem => {
    // Two digits throughout, 角色10 to 角色29: with 角色1 among them, a search for that name would also
    // find 角色10.
    const name = `角色${index + 10}`;
    return {
      id: name,
      name,
      url,
      type: 'image',
      category: '人物',
      pinyinPrefix: '',
      prompt: '',
      timestamp: index,
    };
  });
  // The script is text, so the items go into it as JSON. The database is opened without a version,
  // so the library store has to exist by now. The promise resolves when the transaction is
  // complete, not at the last put.
  await page.evaluate(`new Promise((resolve, reject) => {
    const opening = indexedDB.open('OrvexaDB');
    opening.onerror = reject;
    opening.onsuccess = () => {
      const writing = opening.result.transaction('library', 'readwrite');
      for (const item of ${JSON.stringify(items)}) writing.objectStore('library').put(item);
      writing.oncomplete = () => resolve();
    };
  })`);
}

async function openWithLongPrompt(nodes: CanvasNode[]): Promise<Page> {
  // A page from browser.newPage has a context of its own, with separate storage, so each one logs
  // in and fills its library anew.
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  await fillLibrary(page);
  await openProjectWith({ page, folder }, { nodes, viewport: { x: 40, y: 40, zoom: 0.5 } });
  await page.getByRole('textbox', { name: '提示词' }).click();
  const chips = page.locator('[data-prompt-token-type=mention]');
  for (let index = 0; index < mentions; index++) {
    // Ten characters, ten times, before each mention: 2,000 characters after twenty rounds.
    await page.keyboard.insertText('黄昏的海边有风吹过，'.repeat(10));
    await page.keyboard.insertText(`@角色${index + 10}`);
    const option = page.getByRole('option', { name: `角色${index + 10}` });
    // A full name that is typed as soon as the project is open becomes a mention by itself.
    await option.or(chips.nth(index)).first().waitFor();
    // At index 3, three chips mean that the option still has to be picked; four mean that the name
    // has already become a mention.
    if ((await chips.count()) === index) await option.click();
  }
  const shown = await chips.count();
  if (shown !== mentions) throw new Error(`The prompt shows ${shown} mentions.`);
  return page;
}

/** The first rows are in view, so the runs' nodes are drawn while they wait. */
function largeCanvas(): CanvasNode[] {
  const recipe = {
    mode: 'VIDEO',
    apiModel: 'parlo-kling-std',
    taskType: 'TXT2VID',
    prompt: '海边',
    duration: 5,
  } as const;
  return Array.from({ length: 5000 }, (_, index) => {
    // Five runs at the start of each of the first four rows: 72 lies third in the second row and
    // is a run, while 75 and 280 are pictures.
    const isRun = index % 70 < 5 && index < 70 * (runs / 5);
    const at: [number, number] = [(index % 70) * 460, Math.floor(index / 70) * 340];
    return node(`${isRun ? 'run' : 'picture'}-${index}`, isRun ? recipe : { image: url, status: 'success' }, {
      at,
    });
  });
}

async function startRuns(page: Page, nodes: CanvasNode[]) {
  // The prefix that largeCanvas gives the ids tells which nodes to run.
  for (const { id } of nodes.filter(({ id }) => id.startsWith('run'))) {
    const detail = { sourceNodeId: id, runInPlace: true };
    await page.evaluate(`dispatchEvent(new CustomEvent('orvex_regenerate', ${JSON.stringify({ detail })}))`);
  }
  // Polls ten times a second and gives up after about thirty seconds.
  for (let waited = 0; (await sandboxTasks({ sandbox })).length < runs; waited++) {
    if (waited > 300) throw new Error('The runs did not start.');
    await page.waitForTimeout(100);
  }
}

try {
  const nodes = largeCanvas();
  const empty = await openWithLongPrompt([]);
  const large = await openWithLongPrompt(nodes);
  await startRuns(large, nodes);
  const { ours, theirs, ratio } = await measureInTurns(
    () => timeTyping(large),
    () => timeTyping(empty),
  );
  // Here theirs is the empty project, judged alone against one frame. The second verdict judges
  // the large canvas relative to it.
  printVerdict(
    `console: key press to paint with 2,000 characters and 20 mentions: ${(theirs / frameMs).toFixed(2)} × one frame ` +
      `(limit 1; ${theirs.toFixed(1)} ms at the 95th percentile, without the wait for the display's beat)`,
    theirs < frameMs,
  );
  printVerdict(
    `console: the same on 5,000 nodes with twenty runs under way: ${ratio.toFixed(2)} × an empty project ` +
      `(limit 1.25; ${ours.toFixed(1)} ms, ${theirs.toFixed(1)} ms)`,
    ratio <= 1.25,
  );
} finally {
  await stop();
}
