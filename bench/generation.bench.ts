/** The built studio with its host: how soon a finished picture shows, and what many runs cost the page while they wait. */

import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { node } from '@tests/builders/canvas';
import { logIn, newProject, openProjectWith, sandboxTasks, setFault } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import sharp from 'sharp';
import { wait } from '@/common/async';
import { settingsKeys } from '@/common/settings';
import { busyShare } from './busyShare';
import { compareTimes, median, printVerdict } from './measure';
import { startStudio } from './studio';

/** A gateway whose picture is ready before it is asked for, each time under a new address. It notes when it answers. */
async function startInstantGateway() {
  // Grain keeps the PNG big. A flat picture would shrink to almost nothing, and its download would
  // cost no time.
  const noise = { type: 'gaussian' as const, mean: 120, sigma: 20 };
  const picture = await sharp({
    create: { width: 2048, height: 2048, channels: 3, background: '#000', noise },
  })
    .png()
    .toBuffer();
  let pictures = 0;
  const server = createServer((request, response) => {
    // Whatever the number in the address, the bytes are the same. The header lets the studio's
    // page, which has another origin, read them.
    if (request.url?.endsWith('.png')) {
      response
        .writeHead(200, { 'content-type': 'image/png', 'access-control-allow-origin': '*' })
        .end(picture);
    } else if (request.url === '/v1/images/generations') {
      // Noted before the answer is sent, so the time of its delivery counts too. `gateway` is
      // declared further down, but a request can only come once its address is known.
      gateway.answeredAt = Date.now();
      response.end(JSON.stringify({ data: [{ url: gateway.newPicture() }] }));
    } else response.writeHead(404).end();
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The counter rises with each call, giving `/1.png`, then `/2.png`, so that the browser cannot
  // answer from its cache.
  const gateway = { address, answeredAt: 0, newPicture: () => `${address}/${++pictures}.png`, server };
  return gateway;
}

/** Playwright's own wait needs `eval`, which the studio's page forbids. */
async function until(page: Page, condition: string) {
  const deadline = Date.now() + 120_000;
  while (!(await page.evaluate(condition))) {
    if (Date.now() > deadline) throw new Error(`This never came true: ${condition}`);
    await wait(100);
  }
}

const runInPlace = (page: Page, nodeIds: string[]) =>
  page.evaluate(ids => {
    // All events are sent within one call into the page, so a hundred runs start together and not
    // one round trip after another.
    for (const sourceNodeId of ids) {
      window.dispatchEvent(
        new CustomEvent('orvex_regenerate', { detail: { sourceNodeId, runInPlace: true } }),
      );
    }
  }, nodeIds);

/** Answers the moment at which the image that `find` answers is decoded and a frame has shown it. */
const whenShown = (page: Page, find: string) =>
  page.evaluate<number>(`(async () => {
    const frame = () => new Promise(requestAnimationFrame);
    const decoded = image => image?.decode().then(() => image.isConnected, () => false);
    const deadline = Date.now() + 30000;
    while (!(await decoded(${find}))) {
      if (Date.now() > deadline) throw new Error('The picture never showed.');
      await frame();
    }
    await frame();
    return Date.now();
  })()`);

/** A newcomer's clicks without their pauses, from the host's start. The practice model takes its usual time. */
async function measureFirstPicture(page: Page, startedAt: number) {
  await newProject({ page }, '第一张');
  const bar = page.getByRole('region', { name: '中控台' });
  await bar.locator('[contenteditable="true"]').click();
  await page.keyboard.insertText('雨夜的霓虹街道');
  // Enter is pressed only once a price, a ¥ with a digit after it, stands in the bar.
  await bar.getByText(/^¥\d/).waitFor();
  await page.keyboard.press('Enter');
  // Both moments must be wall-clock times, since the page and this process each have their own
  // zero for `performance.now()`. All that happened since the start counts, the login included.
  const seconds =
    ((await whenShown(page, `document.querySelector('.react-flow__node img')`)) - startedAt) / 1000;
  printVerdict(
    `generation: from the first start to the first picture ${seconds.toFixed(1)} s (limit 60 s)`,
    seconds < 60,
  );
}

async function comparePictures(page: Page, folder: string) {
  const gateway = await startInstantGateway();
  // The address is in place before the project opens. It is taken out again at the end, before the
  // server closes, so that nothing later is sent to a gateway that is gone.
  await page.evaluate(([key, address]) => localStorage.setItem(key, address), [
    settingsKeys.parloEndpoint,
    gateway.address,
  ] as const);
  const recipe = { apiModel: 'doubao-seedream-4-5-o', taskType: 'TXT2IMG', prompt: '海边的猫' };
  await openProjectWith({ page, folder }, { nodes: [node('picture', recipe)] });
  await compareTimes({
    name: 'generation: from the gateway’s answer to the picture on its node',
    reference: 'a bare download and decode',
    limit: 2,
    async ours() {
      // The number is written into the text now, before the run, so it is the previous answer's
      // time, or 0 in the first round. Until the node has started loading after that moment, the
      // search below yields null and `whenShown` keeps waiting, which keeps the last round's
      // picture from counting.
      const isNew = `TavrelDeveloper.document.node('picture').data.loadingStartedAt > ${gateway.answeredAt}`;
      await runInPlace(page, ['picture']);
      const shownAt = await whenShown(
        page,
        `${isNew} ? document.querySelector('.react-flow__node img') : null`,
      );
      // Storing it must be over before the next measurement.
      await until(page, `TavrelDeveloper.document.node('picture').data.assetId`);
      await wait(1000);
      // By now the gateway has noted the new answer, so this is a later number than the one inside
      // `isNew`.
      return shownAt - gateway.answeredAt;
    },
    async theirs() {
      // The image has a fixed place at the top of the window, so it is on screen wherever the page
      // is scrolled. Setting `src` starts the download, and the clock is read right after it in
      // the same expression.
      const show = `document.body.append(Object.assign(new Image(300, 300), { id: 'bare', src: '${gateway.newPicture()}', style: 'position:fixed;top:0' }))`;
      const startedAt = await page.evaluate<number>(`${show}, Date.now()`);
      const shownAt = await whenShown(page, `document.getElementById('bare')`);
      // The next round looks for the same id and would otherwise find this picture, already
      // decoded.
      await page.evaluate(`document.getElementById('bare').remove()`);
      return shownAt - startedAt;
    },
  });
  await page.evaluate(key => localStorage.removeItem(key), settingsKeys.parloEndpoint);
  // `close` alone would leave connections open that the browser still holds.
  gateway.server.close().closeAllConnections();
}

async function measureManyRuns(page: Page, folder: string) {
  const recipe = { mode: 'VIDEO', apiModel: 'parlo-kling-pro', taskType: 'TXT2VID', duration: 5 } as const;
  // The nodes lie in rows of 80. The first ten of each of the first ten rows run, which makes 100:
  // index 85 is column 5 of row 1 and runs, index 90 is column 10 and does not.
  const runs = (index: number) => index % 80 < 10 && index < 800;
  const nodes = Array.from({ length: 5000 }, (_, index) =>
    node(
      `n${index}`,
      { prompt: `第 ${index} 镜`, ...(runs(index) ? recipe : { mode: 'TEXT', status: 'success' }) },
      { at: [(index % 80) * 400, Math.floor(index / 80) * 400] },
    ),
  );
  await openProjectWith({ page, folder }, { nodes });
  // Set before the runs start, so that none finishes and all are still waiting while the page is
  // measured.
  await setFault({ sandbox }, { kind: 'task-never-ends', path: '/runninghub' });
  // Tasks of the earlier measurements are still listed, so only the difference counts.
  const earlier = (await sandboxTasks({ sandbox })).length;
  // Some twenty of the running nodes are on screen.
  await page.evaluate(() => TavrelDeveloper?.document.setViewport({ x: 100, y: 40, zoom: 0.6 }));
  await wait(3000);
  const idle = await busyShare(page, 3000);
  await runInPlace(
    page,
    nodes.filter((_, index) => runs(index)).map(({ id }) => id),
  );
  // Starting the runs costs work of its own. Measuring begins once all 100 nodes hold a task, so
  // that only the waiting is seen.
  await until(
    page,
    'TavrelDeveloper.document.nodes.filter(({ data }) => data.generationTask).length === 100',
  );
  const shares: number[] = [];
  // The rounds follow one another, since two at once would watch the same seconds. The median
  // drops a single odd one.
  for (let round = 0; round < 3; round++) shares.push(await busyShare(page, 5000));
  const busy = median(shares);
  // Fewer than 100 would mean that runs were lost, more that some were started twice; either fails
  // the verdict, however idle the page.
  const paid = (await sandboxTasks({ sandbox })).length - earlier;
  printVerdict(
    `generation: ${paid} runs on a canvas of 5,000 nodes keep the main thread ${busy.toFixed(1)} % busy ` +
      `(limit 10 %; the same canvas without runs: ${idle.toFixed(1)} %)`,
    busy < 10 && paid === 100,
  );
}

const { folder, sandbox, host, browser, startedAt, stop } = await startStudio();
try {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  page.setDefaultTimeout(120_000);
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  // This comes first because its time runs from the studio's start: any measurement before it
  // would be counted in.
  await measureFirstPicture(page, startedAt);
  await comparePictures(page, folder);
  await measureManyRuns(page, folder);
} finally {
  await stop();
}
