/*
 * Kills a browser in the middle of endless saves and opens it again on the same profile, to see
 * what the project holds then. Each save writes one number into all 2000 nodes and reports it on
 * the console once it is done. The next round reads the nodes back and compares them with the last
 * number reported.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openBrowser, serveSource } from '@tests/builders/killableBrowser';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';

const inPage = <Result>(page: Page, body: string) =>
  page.evaluate(`(async () => {
    globalThis.DesktopBridge = {};
    const { projectManager } = await import('/src/projects/services.ts');
    ${body}
  })()`) as Promise<Result>;

test('a browser that is killed while it saves has the last state that was reported as saved, whole', async () => {
  const address = await serveSource('src/projects/services.ts');
  const profile = await mkdtemp(join(tmpdir(), 'tavrel-killed-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true }));

  let reported = 0;
  // The last round only reads, to check what the second kill left.
  for (const savesBeforeKill of [2, 7, 0]) {
    const { context, kill } = await openBrowser(profile);
    const page = await context?.newPage();
    if (!page) throw new Error('no page');
    // Any text that the server has will do as an empty page of its origin.
    await page.goto(`${address}package.json`);
    const states = await inPage<number[]>(
      page,
      `return ((await projectManager.loadProject('p'))?.nodes ?? []).map(node => node.data.state);`,
    );
    // Two different numbers among the nodes would mean that a save was stored in part.
    expect(new Set(states).size).toBeLessThanOrEqual(1);
    expect(states).toHaveLength(reported > 0 ? 2000 : 0);
    // It can be greater: a save may finish just before the kill, with its message never received.
    expect(states[0] ?? 0).toBeGreaterThanOrEqual(reported);

    if (savesBeforeKill === 0) break;

    const last = reported + savesBeforeKill;
    const enough = new Promise<void>(resolve =>
      page.on('console', message => {
        const [, state] = /^saved (\d+)$/.exec(message.text()) ?? [];
        if (state) reported = Number(state);
        if (reported >= last) resolve();
      }),
    );
    // Not awaited, since the loop ends only with the browser; the kill then rejects this call,
    // hence the empty catch.
    inPage(
      page,
      `for (let state = ${states[0] ?? 0} + 1; ; state++) {
        const nodes = Array.from({ length: 2000 }, (_, place) => ({ id: 'n' + place, data: { state } }));
        await projectManager.saveProjectLocal('p', { nodes, connections: [], projectName: 'p' });
        console.log('saved ' + state);
      }`,
    ).catch(() => {});
    await enough;
    await kill();
  }
}, 120_000);
