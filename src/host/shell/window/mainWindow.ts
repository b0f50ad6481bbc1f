import type { FrameBounds } from '@/common/bridge/windowApi';
import { isPackaged } from '../../folders';
import { mainLog } from '../../mainLog';
import type { BrowserFacts } from '../../services';
import { attachToPage, type BrowserPage, type TargetInfo } from '../browser/browserPage';
import type { BrowserPipe } from '../browser/browserPipe';
import { isHeadless } from '../browser/browserProcess';
import { cookieName } from '../server/access';

export interface MainWindow {
  minimize(): Promise<void>;
  /** Answers whether the window is maximised now. */
  toggleMaximized(): Promise<boolean>;
  isMaximized(): Promise<boolean>;
  /** Moves or resizes it. A maximised window is restored first. */
  setBounds(bounds: FrameBounds): Promise<void>;
  /** Brings it to the front. */
  focus(): Promise<void>;
  /** The path of a file that the page holds under this key; empty when it has none. */
  pathOfFile(key: number): Promise<string>;
  /** Closes it without asking. */
  close(): Promise<void>;
  describeBrowser(): Promise<BrowserFacts>;
  readonly page: Promise<BrowserPage>;
  /** Lets its pages talk to the host. The browser forgets that when its network process ends. */
  admit(): Promise<boolean>;
}

export interface MainWindowOptions {
  origin: string;
  /** Lets the window's pages in. */
  secret: string;
  isClosing(): boolean;
  /** The user wants to close it; it stays open until `close`. */
  onCloseRequested(): void;
  onClosed(): void;
}

/** The studio is no web site: it doesn't ask before it records a voice or pastes a picture. */
const permissions = [
  'camera',
  'clipboard-read',
  'clipboard-write',
  'local-fonts',
  'microphone',
  'notifications',
  // The browser never clears the databases to make room on the disk.
  'persistent-storage',
];

/** A navigation is announced right before the page is asked whether it may go; a closing window announces nothing. */
const announcementMs = 1000;

const lifecycleEvents = {
  'Page.frameStartedLoading': 'did-start-loading',
  'Page.domContentEventFired': 'dom-ready',
  'Page.loadEventFired': 'did-finish-load',
  'Page.frameStoppedLoading': 'did-stop-loading',
};

interface Cookie {
  name: string;
  domain: string;
  path: string;
}

/** The agent's page can leave cookies for every name below the studio's, and fill their requests with them. */
async function clearForeignCookies(pipe: BrowserPipe, studioName: string): Promise<void> {
  const { cookies } = await pipe.send<{ cookies: Cookie[] }>('Storage.getCookies');
  const foreign = cookies.filter(({ domain }) => domain === `.${studioName}`);
  const expired = { value: '', expires: 1 };
  await pipe.send('Storage.setCookies', {
    cookies: foreign.map(({ name, domain, path }) => ({ name, domain, path, ...expired })),
  });
}

/** Takes charge of the window with which the browser has started. */
export function createMainWindow(pipe: BrowserPipe, options: MainWindowOptions): MainWindow {
  const { origin, secret, isClosing, onCloseRequested, onClosed } = options;
  clearForeignCookies(pipe, new URL(origin).hostname).catch(() => {});
  for (const name of permissions) {
    pipe.tell('Browser.setPermission', { permission: { name }, setting: 'granted', origin });
  }

  const page = new Promise<BrowserPage>((resolve, reject) => {
    const stop = pipe.on('Target.targetCreated', ({ targetInfo }: { targetInfo: TargetInfo }) => {
      if (targetInfo.type !== 'page') return;
      stop();
      attachToPage(pipe, targetInfo.targetId).then(resolve, reject);
    });
    pipe.send('Target.setDiscoverTargets', { discover: true }).catch(reject);
  });

  async function watch() {
    const { on, send, targetId } = await page;
    let announcedAt = 0;
    const announce = ({ frameId }: { frameId: string }) => {
      if (frameId === targetId) announcedAt = Date.now();
    };
    on('Page.frameRequestedNavigation', announce);
    on('Page.frameStartedNavigating', announce);
    on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
      if (type !== 'beforeunload') return;
      const isLeaving = isClosing() || Date.now() - announcedAt < announcementMs;
      void send('Page.handleJavaScriptDialog', { accept: isLeaving }).catch(() => {});
      if (!isLeaving) onCloseRequested();
    });
    for (const [event, name] of Object.entries(lifecycleEvents)) {
      on(event, ({ frameId = targetId }: { frameId?: string }) => {
        if (frameId === targetId) mainLog('info', 'window-lifecycle', name);
      });
    }
    on('Page.loadEventFired', () =>
      mainLog('console', 'Main', `packaged=${isPackaged} devTools=true debugPort=none devToolsKey=F12`),
    );
    on('Page.lifecycleEvent', ({ frameId, name }: { frameId: string; name: string }) => {
      if (frameId === targetId && name === 'firstContentfulPaint') {
        mainLog('info', 'window-lifecycle', 'ready-to-show');
      }
    });
    pipe.on('Target.targetDestroyed', (gone: { targetId: string }) => {
      if (gone.targetId !== targetId) return;
      mainLog('info', 'window-lifecycle', 'closed');
      onClosed();
    });
    await send('Page.enable');
    await send('Page.setLifecycleEventsEnabled', { enabled: true });
  }
  void watch().catch(() => {});

  /** Notebooks have fewer points than the size that the browser was asked for. */
  async function fitOnScreen() {
    const { send, getBounds, setBounds } = await page;
    const expression = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';
    const { result } = await send<{ result: { value: [number, number, number, number] } }>(
      'Runtime.evaluate',
      { expression, returnByValue: true },
    );
    const [left, top, width, height] = result.value;
    const bounds = await getBounds();
    if (bounds.windowState !== 'normal' || (bounds.width <= width && bounds.height <= height)) return;
    const size = { width: Math.min(bounds.width, width), height: Math.min(bounds.height, height) };
    await setBounds({ left, top, ...size });
  }
  if (!isHeadless()) void fitOnScreen().catch(() => {});

  const isMaximized = async () => (await (await page).getBounds()).windowState === 'maximized';

  return {
    page,
    // A browser that has gone is noticed by its end.
    admit: () =>
      pipe
        .send('Storage.setCookies', {
          cookies: [{ name: cookieName, value: secret, url: origin, httpOnly: true, sameSite: 'Strict' }],
        })
        .then(
          () => true,
          () => false,
        ),
    isMaximized,
    minimize: async () => (await page).setBounds({ windowState: 'minimized' }),
    async toggleMaximized() {
      const willBe = !(await isMaximized());
      await (await page).setBounds({ windowState: willBe ? 'maximized' : 'normal' });
      return willBe;
    },
    async setBounds(bounds) {
      const { setBounds } = await page;
      try {
        await setBounds(bounds);
      } catch (error) {
        if (!(await isMaximized())) throw error;
        await setBounds({ windowState: 'normal' });
        await setBounds(bounds);
      }
    },
    async focus() {
      const { getBounds, setBounds, send } = await page;
      if ((await getBounds()).windowState === 'minimized') await setBounds({ windowState: 'normal' });
      await send('Page.bringToFront');
    },
    async pathOfFile(key) {
      const { send } = await page;
      const expression = `tavrelPickedFiles.get(${Number(key)})`;
      const { result } = await send<{ result: { objectId?: string } }>('Runtime.evaluate', { expression });
      if (!result.objectId) return '';
      const { path } = await send<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId });
      return path;
    },
    async describeBrowser() {
      const { product } = await pipe.send<{ product: string }>('Browser.getVersion');
      const { gpu } = await pipe.send<{ gpu: { featureStatus?: Record<string, string> } }>(
        'SystemInfo.getInfo',
      );
      return { version: product.replace(/^.*\//, ''), gpuFeatureStatus: gpu.featureStatus ?? {} };
    },
    close: async () => (await page).close(),
  };
}
