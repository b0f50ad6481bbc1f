import { createSerialQueue, withTimeout } from '@/common/async';
import type { GuestWindow, GuestWindowOptions } from '../../services';
import { attachToPage, type BrowserPage, type TargetInfo } from '../browser/browserPage';
import type { BrowserPipe } from '../browser/browserPipe';

/** Keeps what the outside page opens in its own window. */
const stayInWindow = `
  window.open = address => { if (address) location.href = address; return null; };
  addEventListener('click', event => {
    const link = event.target.closest?.('a[target]');
    if (link) link.target = '_self';
  }, true);
`;

/** A window that doesn't come must not keep later ones waiting. */
const openMs = 10_000;

/** Opens small windows over the main one. Outside pages in them have no way to the host. */
export function createGuestWindows(pipe: BrowserPipe, main: Promise<BrowserPage>) {
  const oneByOne = createSerialQueue();

  /** An empty window. Opened by the main page, it gets a plain frame without tabs and closes together with it. */
  async function openEmpty({ width, height }: { width: number; height: number }): Promise<BrowserPage> {
    const opener = await main;
    // The start-up script has replaced the page's own `window.open`.
    const world = await opener.send<{ executionContextId: number }>('Page.createIsolatedWorld', {
      frameId: opener.targetId,
    });
    const opened = new Promise<TargetInfo>(resolve => {
      const stop = pipe.on('Target.targetCreated', ({ targetInfo }: { targetInfo: TargetInfo }) => {
        if (targetInfo.openerId !== opener.targetId) return;
        stop();
        resolve(targetInfo);
      });
    });
    await opener.send('Runtime.evaluate', {
      expression: `open('about:blank', '_blank', 'popup,noopener,width=${Number(width)},height=${Number(height)}')`,
      contextId: world.executionContextId,
      userGesture: true,
    });
    const { targetId } = await withTimeout(opened, openMs, 'the browser opened no window');
    const guest = await attachToPage(pipe, targetId);
    const over = await opener.getBounds();
    const left = Math.round(over.left + (over.width - width) / 2);
    const top = Math.round(over.top + (over.height - height) / 2);
    // Over a main window that fills the screen macOS gives it the same size, and the browser no other.
    await guest.setBounds({ windowState: 'normal' }).catch(() => {});
    await guest.setBounds({ left, top, width, height }).catch(() => {});
    await guest.send('Page.enable');
    await guest.send('Page.addScriptToEvaluateOnNewDocument', { source: stayInWindow });
    return guest;
  }

  const open = (size: { width: number; height: number }) => oneByOne('open', () => openEmpty(size));

  async function load(guest: BrowserPage, url: string) {
    const { errorText } = await guest.send<{ errorText?: string }>('Page.navigate', { url });
    if (errorText) throw new Error(errorText);
  }

  return {
    /** Rejects when the page can't be loaded; the window stays open. */
    async openBrowser(address: string): Promise<void> {
      await load(await open({ width: 1200, height: 820 }), address);
    },

    async openGuest(options: GuestWindowOptions): Promise<GuestWindow> {
      const guest = await open(options);
      await guest.setBounds({ windowState: 'minimized' }).catch(() => {});
      await controlNavigation(pipe, guest, options);
      return {
        load: address => load(guest, address),
        show: () => void guest.setBounds({ windowState: 'normal' }).catch(() => {}),
        close: () => void guest.close().catch(() => {}),
      };
    },
  };
}

export type GuestWindows = ReturnType<typeof createGuestWindows>;

async function controlNavigation(pipe: BrowserPipe, guest: BrowserPage, options: GuestWindowOptions) {
  const { targetId, on, send } = guest;
  const documents = new Map<string, string>();

  type Request = { requestId: string; frameId: string; type?: string; request: { url: string } };
  on('Fetch.requestPaused', ({ requestId, frameId, request }: Request) => {
    const isAllowed = frameId !== targetId || options.allowNavigation(request.url);
    const answer = isAllowed
      ? send('Fetch.continueRequest', { requestId })
      : send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => {});
  });
  on('Network.requestWillBeSent', ({ requestId, frameId, type, request }: Request) => {
    if (type === 'Document' && frameId === targetId) documents.set(requestId, request.url);
  });
  on('Network.loadingFailed', ({ requestId, errorText }: { requestId: string; errorText: string }) => {
    const address = documents.get(requestId);
    if (address !== undefined) options.onLoadFailed(errorText, address);
  });
  on('Page.loadEventFired', () => options.onLoaded());

  const stops = [
    pipe.on('Target.targetInfoChanged', ({ targetInfo }: { targetInfo: TargetInfo }) => {
      if (targetInfo.targetId === targetId) options.onTitle(targetInfo.title);
    }),
    pipe.on('Target.targetDestroyed', (gone: { targetId: string }) => {
      if (gone.targetId !== targetId) return;
      for (const stop of stops) stop();
      options.onClosed();
    }),
  ];
  await send('Network.enable');
  await send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] });
}
