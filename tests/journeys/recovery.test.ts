/** The studio in its own window, with processes that really die. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { chromium, type Page } from 'playwright';
import { beforeAll, expect, test, vi } from 'vitest';
import { wait } from '@/common/async';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import type { TelemetryEvent } from '@/platform/telemetry/eventSchema';
import type { Incident } from '@/platform/telemetry/incidents';
import { freePort } from './freePort';
import {
  button,
  clearFaults,
  logIn,
  nodeOnCanvas,
  openProject,
  openProjectWith,
  patience,
  readDocument,
  sandboxTasks,
  sendEvent,
  setFault,
} from './steps';
import { type Device, newDevice, openSandbox } from './studio';

/** Unlike `openWindow` it looks in only for a while: Playwright gives a page up for good once it has crashed. */
async function startWindow(device: Device) {
  // Every window has a port of its own, because the hanging one from `beforeAll` stays open beside
  // those of the tests.
  const port = await freePort();
  const host = device.startHost([], {
    TAVREL_BROWSER_SWITCHES: `--headless=new --remote-debugging-port=${port}`,
  });
  // Counts over everything this host has printed since it started, so the numbers only grow:
  // `drawn(2)` means one reload after the first drawing. A newly started host begins at nothing
  // again.
  const count = (line: RegExp) => host.output.filter(text => line.test(text)).length;
  const drawn = (times: number) =>
    vi.waitFor(() => expect(count(/\[window-lifecycle\] renderer-alive/)).toBe(times), 60_000);
  const connect = () => chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const look = async () => (await connect()).contexts()[0]?.pages()[0] as Page;
  // A session with the browser itself, not with a page: process lists and the crash of the GPU
  // process are asked for there, and it does not depend on a living renderer.
  const browserSession = async () => (await connect()).newBrowserCDPSession();
  await drawn(1);
  return { host, count, drawn, look, browserSession };
}

type StudioWindow = Awaited<ReturnType<typeof startWindow>>;

async function crash(page: Page): Promise<void> {
  // The command is not awaited, since a crashed page may never answer. Its rejection is swallowed,
  // or it would surface as an unhandled error and fail the run.
  const session = await page.context().newCDPSession(page);
  session.send('Page.crash').catch(() => {});
}

/** The type is the browser's own word for the process. */
async function kill(window: StudioWindow, type: string): Promise<void> {
  // Every process of this type is killed, not just one. SIGKILL cannot be caught, so the process
  // gets no chance to save or to tell anyone.
  const { processInfo } = await (await window.browserSession()).send('SystemInfo.getProcessInfo');
  for (const { id } of processInfo.filter(entry => entry.type === type)) process.kill(id, 'SIGKILL');
}

/**
 * Flattens all reports the site has so far into two lists. It is worked out anew at each call, so
 * a poll sees reports that arrive later; a report may lack either part.
 */
function received({ sandbox }: Device) {
  const reports = sandbox.site.reports.map(
    ({ report }) => report as { incidents?: Incident[]; events?: TelemetryEvent[] },
  );
  return {
    incidents: reports.flatMap(report => report.incidents ?? []),
    events: reports.flatMap(report => report.events ?? []),
  };
}

const recipe = { prompt: '猫', apiModel: 'parlo-image-2-o2', taskType: 'TXT2IMG' } as const;

/**
 * A file that cannot be read counts as no markers. The fallback covers the reading only: text that
 * is not valid JSON still rejects.
 */
const markersOf = ({ userData }: Device): Promise<CrashMarker[]> =>
  readFile(join(userData, 'crash-markers.json'), 'utf8').then(JSON.parse, () => []);

/** The watchdog waits long for a load. That time passes during the other tests; the last looks at what came of it. */
let hanging: StudioWindow;
beforeAll(async () => {
  hanging = await startWindow(await newDevice());
  const page = await hanging.look();
  // The script is swapped for an endless loop for one load only. The reload that rescues the page
  // then gets the real script and can start.
  await page.route(
    '**/boot-guard.js',
    route => route.fulfill({ contentType: 'text/javascript', body: 'for (;;);' }),
    { times: 1 },
  );
  // With the loop running the load event never comes, so waiting stops as soon as the navigation
  // is committed.
  await page.reload({ waitUntil: 'commit' });
});

test('a page that crashes or is killed comes back with the saved project, but not for ever', async () => {
  const device = await newDevice();
  const window = await startWindow(device);
  // Replaced after a crash: a `Page` object whose renderer died stays unusable even when the
  // window has come back.
  let page = await window.look();
  const name = await openProjectWith(
    { ...device, page },
    { nodes: [node('a', { mode: 'TEXT', prompt: '留得住' })] },
  );
  // By then the host has been told what the canvas holds.
  await nodeOnCanvas({ page }, 'a').waitFor();

  await crash(page);
  await window.drawn(2);
  const crashed = { kind: 'renderer', reason: 'crashed', recovered: true };
  // Matching against an array also compares its length, so this asks for exactly one incident and
  // would notice a crash reported twice.
  await expect.poll(() => received(device).incidents, patience).toMatchObject([crashed]);
  expect(received(device).incidents[0]?.diagnostic.canvas).toMatchObject({ view: 'canvas', node_count: 1 });
  // The marker on disk goes once its incident has been delivered; a marker left behind could be
  // reported again at the next start.
  await expect.poll(() => markersOf(device), patience).toEqual([]);

  await kill(window, 'renderer');
  await window.drawn(3);
  page = await window.look();
  await openProject({ page }, name);
  expect((await readDocument({ page })).nodes).toMatchObject([{ data: { prompt: '留得住' } }]);
  await expect
    .poll(() => received(device).incidents, patience)
    .toMatchObject([crashed, { reason: 'killed' }]);

  // This third death is still healed, giving the fourth drawing. The next crash is not: four
  // deaths, three reloads, and then the host gives up and says so.
  await crash(page);
  await window.drawn(4);
  await crash(await window.look());
  await window.host.waitForLine(/未自愈/);
  expect(window.count(/自愈重载/)).toBe(3);
}, 180_000);

test('a browser whose network process is killed goes on with the host, and with what was running', async () => {
  // Tasks take four seconds, so the picture is still being made when the network process is
  // killed.
  const device = await newDevice(await openSandbox({ taskSeconds: 4 }));
  const window = await startWindow(device);
  const page = await window.look();
  await logIn({ ...device, page });
  const name = await openProjectWith({ ...device, page }, { nodes: [node('run', recipe)] });
  await sendEvent({ page }, 'orvex_regenerate', { sourceNodeId: 'run', runInPlace: true });
  // The task must have reached the sandbox first, otherwise the kill would test the submission and
  // not a run under way.
  await expect.poll(() => sandboxTasks(device), patience).toHaveLength(1);

  await kill(window, 'network.mojom.NetworkService');
  await expect
    .poll(async () => (await readDocument({ page })).nodes[0]?.data, patience)
    .toMatchObject({ status: 'success' });
  // After the reload the page has to fetch project and picture again, now by way of the new
  // network process.
  await page.reload();
  await openProject({ page }, name);
  const picture = nodeOnCanvas({ page }, 'run').locator('img').first();
  // The natural width stays 0 until the image is loaded and decoded, and also when it is broken.
  const width = () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width, patience).toBeGreaterThan(0);
}, 120_000);

test('what went wrong offline arrives once after a restart, and holds no secret', async () => {
  const device = await newDevice();
  let window = await startWindow(device);
  const page = await window.look();
  await logIn({ ...device, page });
  const secrets = Object.values((await page.evaluate(() => DesktopBridge?.credentials?.readAll())) ?? {});
  // Without this the check at the end could pass on an empty list, having looked for nothing.
  expect(secrets.length).toBeGreaterThan(0);
  // Telemetry is refused from here until the faults are cleared, so everything in between has to
  // survive on disk, across several starts.
  await setFault(device, { kind: 'refuse', path: '/api/telemetry' });

  // The service's answer repeats a secret, so error text from outside is one of the ways by which
  // it could get into a report.
  await setFault(device, {
    kind: 'status',
    path: '/runninghub',
    status: 400,
    body: { error: { message: `bad ${secrets[0]}` } },
  });
  await openProjectWith({ ...device, page }, { nodes: [node('run', recipe)] });
  await sendEvent({ page }, 'orvex_regenerate', { sourceNodeId: 'run', runInPlace: true });
  await expect
    .poll(async () => (await readDocument({ page })).nodes[0]?.data, patience)
    .toMatchObject({ status: 'error' });

  // Plants the secrets in a breadcrumb and in an uncaught error, then blocks the page for three
  // seconds. The timers matter: an error thrown directly would only reject this `evaluate` and
  // never reach the page's own error handling.
  await page.evaluate(detail => {
    DesktopBridge?.recordBreadcrumb?.({ kind: 'step', detail });
    setTimeout(() => {
      throw new Error(`坏了 ${detail}`);
    });
    setTimeout(() => {
      for (const until = performance.now() + 3000; performance.now() < until; );
    });
  }, secrets.join(' '));
  // The host has to notice the freeze before the next fault comes, or the two could not be told
  // apart in what is recorded.
  await window.host.waitForLine(/process-snapshot\] heavy-freeze/);
  (await window.browserSession()).send('Browser.crashGpuProcess').catch(() => {});
  await window.host.waitForLine(/child-process-gone\] type=GPU/);
  await window.host.stop();
  // Taken now, because `window` is about to point to another host with an output of its own.
  const log = window.host.output.join('\n');

  window = await startWindow(device);
  await crash(await window.look());
  await window.drawn(2);
  await kill(window, 'browser');
  await window.host.ended;
  // GPU, renderer and browser have each left a marker, over two starts. Nothing has been delivered
  // yet, as the next line makes sure.
  expect(await markersOf(device)).toHaveLength(3);
  expect(received(device).incidents).toEqual([]);

  await clearFaults(device);
  window = await startWindow(device);
  // A slow machine has freezes of its own at the home.
  const kinds = () =>
    received(device)
      .incidents.filter(({ kind, diagnostic }) => kind !== 'heavy_freeze' || diagnostic.canvas?.view)
      .map(({ kind, diagnostic }) => [kind, diagnostic.session?.process_type].join(' ').trim())
      .sort();
  const named = (name: string) => received(device).events.filter(event => event.event_name === name);
  const expected = ['child Browser', 'child GPU', 'heavy_freeze', 'js_error', 'renderer renderer'];
  // The names are sorted, so the order of arrival does not matter. An incident without a process
  // type would end in a blank, which `trim` removes; that is why `js_error` stands alone.
  await expect.poll(kinds, patience).toEqual(expected);
  await expect.poll(() => named('app.crash'), patience).toHaveLength(3);

  // One more start has nothing left to tell but itself.
  const launches = named('app.launch').length;
  await (await window.look()).reload();
  await expect.poll(() => named('app.launch'), patience).toHaveLength(launches + 1);
  expect(kinds()).toEqual(expected);
  expect(named('task.settle')).toMatchObject([{ attrs: { status: 'failed' } }]);
  expect(await markersOf(device)).toEqual([]);
  const everything = JSON.stringify(device.sandbox.site.reports);
  // The harmless part of the error message must arrive. Dropping the whole message would hide the
  // secrets too, but it would also tell nobody what broke.
  expect(everything).toContain('坏了');
  for (const secret of secrets) expect(everything + log).not.toContain(secret);
  expect(await (await fetch(device.sandbox.address)).text()).toMatch(
    /页面崩溃.*严重卡顿|严重卡顿.*页面崩溃/s,
  );
}, 240_000);

test('a browser that dies a second after a save has lost nothing of it', async () => {
  const device = await newDevice();
  const prompts = ({ page }: { page: Page }) => page.getByRole('region', { name: '提示词库' });
  const openPrompts = async (page: Page) => {
    await openProjectWith({ ...device, page }, { nodes: [] });
    await button({ page }, '打开提示词库').click();
  };
  // Pairs of a change and the proof that it outlived the browser. They share one device and depend
  // on their order: the last one signs out the user whom the first one signed in.
  const saves: [save: (page: Page) => Promise<unknown>, check: (page: Page) => Promise<unknown>][] = [
    [page => logIn({ ...device, page }), page => page.getByTitle('用户信息').waitFor()],
    [
      async page => {
        await openPrompts(page);
        await prompts({ page }).getByRole('button', { name: '新建提示词' }).first().click();
        await prompts({ page }).getByLabel('标题').fill('雪夜车站');
        // No save button is pressed. Clicking into the text only takes the focus out of the title,
        // and that has to be enough.
        await prompts({ page }).getByLabel('正文').click();
      },
      async page => {
        await openPrompts(page);
        await prompts({ page }).getByText('雪夜车站').waitFor();
      },
    ],
    [
      async page => {
        await page.getByTitle('用户信息').click();
        await page.getByRole('menuitem', { name: '退出登录' }).click();
        await button({ page }, '登录').waitFor();
      },
      page => button({ page }, '登录').waitFor(),
    ],
  ];
  let window = await startWindow(device);
  for (const [save, check] of saves) {
    await save(await window.look());
    await wait(1000);
    await kill(window, 'browser');
    // The old host must be gone before another one starts on the same device.
    await window.host.ended;
    window = await startWindow(device);
    await check(await window.look());
    // Leaves the opened project and library behind, so that the next pair starts from a fresh
    // page.
    await (await window.look()).reload();
  }
}, 240_000);

test('a page that hangs while it starts is freed and loaded again', async () => {
  await hanging.host.waitForLine(/尝试无痕重载自救/);
  // The first drawing came before the loop was put in, the second comes from the rescue. No
  // renderer may have gone in between: the page is freed by a reload, not by the death of its
  // process.
  await hanging.drawn(2);
  await (await hanging.look()).getByLabel('搜索项目…').waitFor();
  expect(hanging.count(/render-process-gone/)).toBe(0);
}, 180_000);
