import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DrawingBench, DrawnPage } from '@tests/fixtures/drawingBench';
import { onTestFinished } from 'vitest';
import { openBrowser, serveSource } from './killableBrowser';

const benchPath = 'tests/fixtures/drawingBench.ts';

function refuseWrites(isRefusing: boolean) {
  const store = IDBObjectStore.prototype as IDBObjectStore & { nativePut?: IDBObjectStore['put'] };
  store.nativePut ??= store.put;
  store.put = isRefusing
    ? () => {
        throw new DOMException('The disk is full.', 'QuotaExceededError');
      }
    : store.nativePut;
}

/**
 * Windows of one browser profile with the small drawing workbench in them, and the outside service that its pages are
 * ordered from. The service and the profile outlive the browser.
 */
export async function openDrawingWindows() {
  const address = await serveSource(benchPath);
  const profile = await mkdtemp(join(tmpdir(), 'tavrel-drawing-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }));

  const service = {
    /** What was ordered, and so paid, by its task. */
    orders: new Map<string, string>(),
    /** The tasks that the studio has promised not to lose. */
    stored: new Set<string>(),
    /** Answers wait for this. */
    ready: async (_taskId: string): Promise<unknown> => undefined,
  };
  let browser: Awaited<ReturnType<typeof openBrowser>> | undefined;

  async function openWindow() {
    browser ??= await openBrowser(profile);
    const page = await browser.context?.newPage();
    if (!page) throw new Error('no page');
    await page.exposeFunction('orderPage', (place: string) => {
      const taskId = `task-${service.orders.size + 1}`;
      service.orders.set(taskId, place);
      return taskId;
    });
    await page.exposeFunction('notePage', (taskId: string) => void service.stored.add(taskId));
    await page.exposeFunction('fetchPage', async (taskId: string) => {
      await service.ready(taskId);
      return `image of ${taskId}`;
    });
    // Any text that the server has will do as an empty page of its origin.
    await page.goto(`${address}package.json`);
    await page.evaluate(`(async () => {
      globalThis.DesktopBridge = {};
      globalThis.upstream = { order: orderPage, noteStored: notePage, fetchResult: fetchPage };
      globalThis.bench = (await import('/${benchPath}')).bench;
    })()`);
    return {
      /** Every further write into a database fails, as on a full disk. */
      async fillDisk(isFull: boolean) {
        await page.evaluate(refuseWrites, isFull);
        for (const worker of page.workers()) await worker.evaluate(refuseWrites, isFull);
      },
      /** Calls the workbench in this window. */
      call: <Name extends keyof DrawingBench>(
        name: Name,
        ...values: Parameters<DrawingBench[Name]>
      ): Promise<Awaited<ReturnType<DrawingBench[Name]>>> =>
        page.evaluate(`bench.${name}(...${JSON.stringify(values)})`),
    };
  }

  return {
    service,
    openWindow,
    async kill() {
      await browser?.kill();
      browser = undefined;
    },
  };
}

export type DrawingWindow = Awaited<ReturnType<Awaited<ReturnType<typeof openDrawingWindows>>['openWindow']>>;
export type DrawnPages = Record<string, Record<string, DrawnPage>>;
