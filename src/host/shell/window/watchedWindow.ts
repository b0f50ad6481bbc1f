/*
 * Turns what the browser reports about the main page and its processes into events for the
 * diagnostics, and offers a reload that also works on a page that hangs. Crash handling and reload
 * share one state: a crash makes it dead, a navigation makes it running again, and a reload whose
 * probe gets no answer makes it being-ended, so that the crash which follows leads to a fresh load
 * instead of a report. Commands to the page wait until it is attached.
 */
import { EventEmitter } from 'node:events';
import { withTimeout } from '@/common/async';
import { redactUrl } from '@/common/redact';
import type { MainWindowEvents, WatchedWindow } from '../../diagnostics/records';
import type { BrowserPage } from '../browser/browserPage';
import type { RunningBrowser } from '../browser/browserProcess';
import { watchGpu } from '../browser/gpuWatch';
import { startupFailurePrefix } from '../server/pageScripts';

/** A page that hangs or has died never answers. */
const patienceMs = 2000;

/**
 * Keyed by the status that comes with a crash; one that isn't listed is passed on as it is.
 */
const reasons: Record<string, string> = {
  normal: 'clean-exit',
  abnormal: 'abnormal-exit',
  'oom killed': 'oom',
  'failed to launch': 'launch-failed',
};
/**
 * Also the filter for `listProcesses`: a process of another type is left out there.
 */
const processTypes: Record<string, string> = { renderer: 'Tab', GPU: 'GPU' };
/**
 * Other levels count as 0.
 */
const consoleLevels: Record<string, number> = { warning: 1, error: 2, info: 3 };

type Events = WatchedWindow['events'];

function announcePageEvents({ on, send, targetId }: BrowserPage, events: Events): void {
  on('Page.frameStartedLoading', ({ frameId }: { frameId: string }) => {
    // Frames inside the page raise the same events; the main frame is the one whose id equals the
    // target's.
    if (frameId === targetId) events.emit('loadStarted');
  });
  // Heard at the end of a navigation: one that becomes a download, or is refused, leaves the page as it is.
  on('Page.frameNavigated', ({ frame }: { frame: { id: string; unreachableUrl?: string } }) => {
    if (frame.id !== targetId) return;
    events.emit('navigated');
    if (frame.unreachableUrl) events.emit('loadFailed', redactUrl(frame.unreachableUrl));
  });
  // Unlike `Page.loadEventFired`, this also tells of a load that had finished before the host attached.
  on('Page.lifecycleEvent', ({ frameId, name }: { frameId: string; name: string }) => {
    if (frameId === targetId && name === 'load') events.emit('loaded');
  });
  on('Console.messageAdded', ({ message }: { message: Record<string, string | undefined> }) => {
    const { level = '', text = '', url = '', line } = message;
    const source = redactUrl(url);
    // A failed start-up script reports itself as a console text with this prefix. It is announced
    // without the prefix, and not a second time as a console message.
    if (text.startsWith(startupFailurePrefix))
      events.emit('startupScriptFailed', source, text.slice(startupFailurePrefix.length));
    else events.emit('console', { level: consoleLevels[level] ?? 0, text, source, line: Number(line ?? 0) });
  });
  // The console's texts are enough: `Runtime.enable` would have the page describe every object that it logs.
  send('Console.enable').catch(() => {});
}

/** Tells the diagnostics what happens to the main window's page and to the browser's processes. */
export function watchWindow(browser: RunningBrowser, page: Promise<BrowserPage>): WatchedWindow {
  const { pipe } = browser;
  const events = new EventEmitter<MainWindowEvents>();
  // Expects no answer: a failure to attach or to send is dropped.
  const tellPage = (method: string, params?: Record<string, unknown>) =>
    void page.then(({ send }) => send(method, params)).catch(() => {});
  // The patience covers attaching as well, so a page that never attaches also rejects after 2000
  // ms.
  const askPage = <Answer>(method: string, params?: Record<string, unknown>) =>
    withTimeout(
      page.then(({ send }) => send<Answer>(method, params)),
      patienceMs,
      'the page is silent',
    );
  let state: 'running' | 'dead' | 'being-ended' = 'running';
  const load = () => tellPage('Page.reload', { ignoreCache: true });

  function onCrashed(status: string, exitCode: number) {
    // Read before the state is overwritten, since it decides between loading again and reporting
    // the crash.
    const isOurDoing = state === 'being-ended';
    state = 'dead';
    if (isOurDoing) load();
    else events.emit('pageGone', { reason: reasons[status] ?? status, exitCode });
  }

  events.on('navigated', () => {
    state = 'running';
  });
  page.then(
    attached => {
      announcePageEvents(attached, events);
      pipe.on('Target.targetCrashed', (crash: { targetId: string; status: string; errorCode: number }) => {
        if (crash.targetId === attached.targetId) onCrashed(crash.status, crash.errorCode);
      });
    },
    () => {},
  );
  void browser.ended.then(failure => {
    // `closed` follows every end of the browser, `childGone` only one with a failure, and then it
    // comes first.
    if (failure) events.emit('childGone', { type: 'Browser', ...browser.departure() });
    events.emit('closed');
  });

  return {
    events,
    crashDumpFolder: browser.crashDumpFolder,
    ...watchGpu(browser, departure => events.emit('childGone', departure)),
    reload() {
      if (state === 'dead') return load();
      // The page has to run this trivial script to answer. If it does so within 2000 ms, a plain
      // reload is enough; if not, `Page.crash` ends it, and `onCrashed` then loads it anew.
      askPage('Runtime.evaluate', { expression: '0' }).then(load, () => {
        // The state may have changed during the wait: the page has crashed by itself, or an
        // earlier reload is already ending it.
        if (state !== 'running') return;
        // A page in an endless loop ignores a reload.
        state = 'being-ended';
        tellPage('Page.crash');
      });
    },
    async readDisplays() {
      type Screen = { width: number; height: number; devicePixelRatio: number; isPrimary: boolean };
      // A page that fails to answer in time gives an empty list, not a rejection.
      const answer = await askPage<{ screenInfos: Screen[] }>('Emulation.getScreenInfos').catch(() => {});
      return answer?.screenInfos.map(screen => ({ ...screen, scaleFactor: screen.devicePixelRatio })) ?? [];
    },
    readEngineVersion: async () => (await pipe.send<{ product: string }>('Browser.getVersion')).product,
    async listProcesses() {
      type Answer = { processInfo: { type: string; id: number }[] };
      const { processInfo } = await pipe.send<Answer>('SystemInfo.getProcessInfo');
      return processInfo.flatMap(({ type, id }) =>
        processTypes[type] ? { type: processTypes[type], pid: id } : [],
      );
    },
  };
}
