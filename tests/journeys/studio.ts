import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Sandbox, type SandboxOptions, startSandbox } from '@sandbox/server';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright';
import { afterAll, afterEach, expect } from 'vitest';
import { findChromium } from '@/host/systemPrograms.mjs';
import { freePort } from './freePort';
import { type HostProcess, startHost } from './hostProcess';

/** Whatever a file of journeys has started ends with it, the last first. */
const endings: (() => Promise<unknown>)[] = [];
afterAll(async () => {
  for (const end of endings.splice(0).reverse()) await end();
});

const pageErrors: string[] = [];
afterEach(() => expect(pageErrors.splice(0), 'errors that the page did not catch').toEqual([]));

/** Fails the running journey when a page of this profile throws and nobody catches it. */
export function watchForErrors(context: BrowserContext): void {
  context.on('weberror', failure => pageErrors.push(failure.error().stack || String(failure.error())));
}

let browser: Promise<Browser> | undefined;

async function launchBrowser(): Promise<Browser> {
  const launched = await chromium.launch({
    executablePath: findChromium(),
    args: [
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      // The studio's own window has shared memory, by which libraries take another way. The rest is Playwright's own list.
      '--enable-features=SharedArrayBuffer,CDPScreenshotNewSurface,SkipListAccountsWithoutGaiaCookies',
      // A microphone that beeps, and may be used.
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
    ],
  });
  endings.push(() => launched.close());
  return launched;
}

export async function newBrowserProfile(): Promise<BrowserContext> {
  browser ??= launchBrowser();
  const context = await (await browser).newContext({ viewport: { width: 1400, height: 900 } });
  endings.push(() => context.close());
  watchForErrors(context);
  return context;
}

/** Tasks are quick here: nobody watches their progress. */
export async function openSandbox(options: SandboxOptions = {}): Promise<Sandbox> {
  const sandbox = await startSandbox({ taskSeconds: 1, ...options });
  endings.push(sandbox.stop);
  return sandbox;
}

/** A machine on which the studio is installed. */
export interface Device {
  /** The outside services that it uses. */
  sandbox: Sandbox;
  /** For the files that a journey makes. */
  folder: string;
  /** Also its user's home, so the default storage root lies below it. */
  userData: string;
  /** Runs the host on it, with its own window unless the arguments say otherwise. */
  startHost(args?: string[], environment?: Record<string, string>): HostProcess;
}

export async function newDevice(givenSandbox?: Sandbox): Promise<Device> {
  const sandbox = givenSandbox ?? (await openSandbox());
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-journey-'));
  endings.push(() => rm(folder, { recursive: true, force: true, maxRetries: 3 }));
  const userData = join(folder, 'user-data');
  const installation = join(folder, 'installation.json');
  await writeFile(installation, JSON.stringify(sandbox.installation));
  const settings = {
    TAVREL_USER_DATA: userData,
    TAVREL_INSTALLATION: installation,
    // Kept over restarts, since it is part of the pages' origin.
    TAVREL_PORT: String(await freePort()),
  };
  return {
    sandbox,
    folder,
    userData,
    startHost(args = [], environment = {}) {
      const host = startHost(args, { ...settings, ...environment });
      endings.push(() => host.stop());
      return host;
    },
  };
}

export interface Studio extends Device {
  page: Page;
  /** The browser profile: its databases and settings last as long as the file's journeys. */
  context: BrowserContext;
  host: HostProcess;
  /** Ends the host and starts it again, as if the user had left and come back. The page opens anew, at the home. */
  restart(signal?: NodeJS.Signals): Promise<void>;
}

/**
 * A running studio with a host, user data, a storage root and a browser profile of its own. It gets a sandbox of its
 * own too; given another studio's, it is a second device of the same services.
 */
export async function openStudio(sandbox?: Sandbox): Promise<Studio> {
  const device = await newDevice(sandbox);
  const host = device.startHost(['--no-window']);
  const context = await newBrowserProfile();
  const studio: Studio = {
    ...device,
    page: await context.newPage(),
    context,
    host,
    async restart(signal) {
      await studio.host.stop(signal);
      studio.host = device.startHost(['--no-window']);
      await studio.page.goto(await studio.host.address());
    },
  };
  await studio.page.goto(await host.address());
  return studio;
}

/** `npm start -- --web` on a new machine: the studio with its own practice services, and the browser edition. */
export async function startBothEditions() {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-journey-'));
  endings.push(() => rm(folder, { recursive: true, force: true, maxRetries: 3 }));
  const host = startHost(['--web', '--no-window'], {
    TAVREL_USER_DATA: join(folder, 'user-data'),
    TAVREL_PORT: String(await freePort()),
    TAVREL_WEB_PORT: String(await freePort()),
  });
  endings.push(() => host.stop());
  const printed = async (line: RegExp) => (await host.waitForLine(line)).replace(/^.* /, '');
  return {
    folder,
    sandbox: { address: (await printed(/Accounts to practise with/)).replace(/\/$/, '') },
    webAddress: await printed(/^The browser edition/),
    desktopAddress: await host.address(),
  };
}

/** The studio in its own window, which needs no screen here and lets the journey look in. */
export async function openWindow(
  device: Device,
  environment: Record<string, string> = {},
): Promise<{ page: Page; host: HostProcess }> {
  const port = await freePort();
  const host = device.startHost([], {
    ...environment,
    // Its microphone beeps. The studio itself sees to it that the page may listen.
    TAVREL_BROWSER_SWITCHES: `--headless=new --remote-debugging-port=${port} --use-fake-device-for-media-stream`,
  });
  await host.waitForLine(/ready-to-show/);
  const [context] = (await chromium.connectOverCDP(`http://127.0.0.1:${port}`)).contexts();
  const [page] = context?.pages() ?? [];
  if (!page) throw new Error('no window');
  watchForErrors(page.context());
  return { page, host };
}
