import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import type { Socket } from 'node:net';
import { constants } from 'node:os';
import { join } from 'node:path';
import { createInterface, type Interface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { withTimeout } from '@/common/async';
import type { Departure } from '../../diagnostics/records';
import { developmentServer } from '../../folders';
import { chineseTexts } from '../desktop/run';
import { type BrowserPipe, openBrowserPipe } from './browserPipe';

/** Every Linux that reaches a graphics card has one of these, also from inside Windows. */
const cardDevices = ['/dev/dri', '/dev/nvidiactl', '/dev/dxg'];

/**
 * Without a card the processor draws WebGL. Where there is surely none the browser is told so: it would look for one,
 * fail, and start its graphics process a second time before the first page shows.
 */
const drawingSwitches = () => [
  '--enable-unsafe-swiftshader',
  ...(process.platform === 'linux' && !cardDevices.some(existsSync) ? ['--disable-gpu'] : []),
];

/** In one switch, since the last such switch counts alone. */
const absentFeatures = () => [
  // Edge would log the profile in with the user's account, and others ask about devices in the local network.
  'msImplicitSignin',
  'MediaRouter',
  'DialMediaRouteProvider',
  // A new way to draw, which fails on the graphics of Intel Macs, and where such a build is translated.
  ...(process.platform === 'darwin' && process.arch === 'x64' ? ['SkiaGraphite'] : []),
];

/** Switches that say how pages may run, over the browser's own defaults. */
export function pageSwitches(): string[] {
  return [
    '--enable-features=SharedArrayBuffer',
    `--disable-features=${absentFeatures().join(',')}`,
    '--disable-accelerated-2d-canvas',
    ...drawingSwitches(),
    '--autoplay-policy=no-user-gesture-required',
    // Renders and uploads go on at full speed while the window is hidden.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    '--disable-renderer-backgrounding',
    ...(developmentServer ? ['--auto-open-devtools-for-tabs'] : []),
  ];
}

/** The first start of a profile, and one after a crash, would otherwise greet the user with questions. */
const quietSwitches = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  // The browser would talk to its maker behind the studio's back.
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-domain-reliability',
  '--disable-search-engine-choice-screen',
  '--hide-crash-restore-bubble',
  '--disable-extensions',
  '--no-service-autorun',
  // On Windows it would start itself anew, without the pipes.
  '--edge-skip-compat-layer-relaunch',
  '--do-not-de-elevate',
  // The host keeps the secrets; the browser's own store would ask for the user's key ring.
  '--password-store=basic',
  '--use-mock-keychain',
  '--lang=zh-CN',
];

/** Further switches that this machine's browser needs, from a setting: words with blanks between. */
const extraSwitches = () => process.env.TAVREL_BROWSER_SWITCHES?.split(' ').filter(Boolean) ?? [];

/** A browser that draws on no screen, for tests and measurements. */
export const isHeadless = () => extraSwitches().some(word => word.startsWith('--headless'));

export interface BrowserOptions {
  program: string;
  profile: string;
  /** The address that its first window shows. */
  address: string;
  size: { width: number; height: number };
  switches?: string[];
}

export interface RunningBrowser {
  /** The browser's process; 0 when it couldn't be started. */
  pid: number;
  pipe: BrowserPipe;
  /** Settles when the last window was closed, or with what went wrong when the browser ended by itself. */
  ended: Promise<string | undefined>;
  /** How the browser ended, once that went wrong. */
  departure(): Departure;
  /** The lines that the browser prints about itself. */
  errorLines: Interface;
  crashDumpFolder: string;
  /** Lets it write its databases first. */
  stop(): Promise<void>;
}

const stopMs = 5000;

/** Starts a browser with one app window. It ends with this process, which holds the other ends of its pipes. */
export function startBrowser(options: BrowserOptions): RunningBrowser {
  const { program, profile, address, size, switches = [] } = options;
  // Linux would mix them with those of the user's own browser.
  const crashDumpFolder = join(profile, 'Crashpad');
  const browser = spawn(
    program,
    [
      `--app=${address}`,
      `--user-data-dir=${profile}`,
      // Linux would put the caches elsewhere, where the settings neither measure nor clear them.
      `--disk-cache-dir=${profile}`,
      `--window-size=${size.width},${size.height}`,
      '--remote-debugging-pipe',
      ...quietSwitches,
      // Without it a bar over the page warns of the other switches.
      '--test-type',
      // Chromium can't build its sandbox for root.
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      ...switches,
      ...extraSwitches(),
    ],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: { ...process.env, ...chineseTexts, BREAKPAD_DUMP_LOCATION: crashDumpFolder },
      // A terminal signals its whole group of processes, and the page must live until it has saved.
      detached: process.platform !== 'win32',
    },
  );
  const pipe = openBrowserPipe(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  const ended = endOf(browser);
  return {
    pid: browser.pid ?? 0,
    pipe,
    ended,
    departure: () => departureOf(browser),
    // The browser's helpers share the stream, and may outlive it.
    errorLines: createInterface((browser.stderr as Socket).unref()),
    crashDumpFolder,
    async stop() {
      pipe.tell('Browser.close');
      await withTimeout(ended, stopMs, 'the browser hangs').catch(() => browser.kill('SIGKILL'));
    },
  };
}

function departureOf({ pid, exitCode, signalCode }: ChildProcess): Departure {
  if (!pid) return { reason: 'launch-failed' };
  if (!signalCode) return { reason: 'abnormal-exit', exitCode: exitCode ?? undefined };
  const isKilled = signalCode === 'SIGKILL' || signalCode === 'SIGTERM';
  return { reason: isKilled ? 'killed' : 'crashed', exitCode: constants.signals[signalCode] };
}

function endOf(browser: ChildProcess): Promise<string | undefined> {
  return new Promise(resolve => {
    browser.on('error', error => resolve(error.message));
    browser.on('exit', (code, signal) => {
      resolve(code === 0 ? undefined : `the browser ended with ${signal ?? code}`);
    });
  });
}
