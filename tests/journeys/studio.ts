import { type Browser, type BrowserContext, chromium, type Page } from 'playwright';
import { afterAll, inject } from 'vitest';
import { findChromium } from '@/host/systemPrograms.mjs';

let browser: Browser | undefined;

afterAll(async () => {
  await browser?.close();
  browser = undefined;
});

async function openBrowser(): Promise<Browser> {
  browser ??= await chromium.launch({
    executablePath: findChromium(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  return browser;
}

async function askControl(method: 'GET' | 'POST'): Promise<string> {
  const answer = await fetch(inject('studio').control, { method });
  if (!answer.ok) throw new Error(await answer.text());
  return answer.text();
}

export interface OpenStudio {
  page: Page;
  /** The browser profile: its databases and settings last until `close`. */
  context: BrowserContext;
  /** The outside services that the studio uses. */
  sandbox: string;
  userData: string;
  /** Ends the host and starts it again, as if the user had left and come back. The page opens anew. */
  restart(): Promise<void>;
  close(): Promise<void>;
}

/** A page in a new browser profile. */
export async function openPage(address: string): Promise<Page> {
  const context = await (await openBrowser()).newContext({ viewport: { width: 1400, height: 900 } });
  const page = await context.newPage();
  await page.goto(address);
  return page;
}

/** A page of the running studio, in a profile of its own. The host and its files are shared by all journeys. */
export async function openStudio(): Promise<OpenStudio> {
  const { sandbox, userData } = inject('studio');
  const page = await openPage(await askControl('GET'));
  const context = page.context();
  return {
    page,
    context,
    sandbox,
    userData,
    async restart() {
      const address = await askControl('POST');
      await page.goto(address);
    },
    close: () => context.close(),
  };
}
