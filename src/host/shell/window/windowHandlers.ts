/*
 * Registers the channels by which the page moves, sizes and closes its window, writes to the
 * host's log, reads the graphics state and opens addresses in a window of their own. The handlers
 * look the window up at each call, because it may have closed since; without one they answer with
 * a failure or an empty value, or do nothing. Closing takes several calls: a request makes the
 * handshake ask, and the page's acknowledgement, cancellation or confirmation returns through a
 * channel of its own.
 */
import type { FrameBounds } from '@/common/bridge/windowApi';
import { errorMessage } from '@/common/errors';
import type { LogLevel } from '@/common/log';
import type { ChannelRegistry } from '../../channels';
import { isSoftwareRendering } from '../../diagnostics/gpu';
import { mainLog } from '../../mainLog';
import type { BrowserFacts } from '../../services';
import type { StudioWindow } from './studioWindow';

export interface WindowHandlerParts {
  /** The main window; nothing when it is closed or the studio runs without one. */
  getMainWindow(): StudioWindow | undefined;
  describeBrowser(): Promise<BrowserFacts>;
  /** The page has drawn. */
  onRendererAlive(): void;
}

const noWindow = { success: false, error: '窗口不存在' };
/**
 * Typed as unknown so that `includes` accepts whatever the page sends, while `satisfies` still
 * checks the names.
 */
const levels: readonly unknown[] = ['info', 'warn', 'error', 'console'] satisfies LogLevel[];

export function registerWindowHandlers(
  channels: ChannelRegistry,
  { getMainWindow, describeBrowser, onRendererAlive }: WindowHandlerParts,
): void {
  channels.handle('closeWindow', () => {
    mainLog('console', 'Main', '收到自定义标题栏关闭请求，触发确认对话框');
    getMainWindow()?.handshake.requestCloseConfirm();
  });
  channels.handle('confirmClose', () => getMainWindow()?.handshake.confirm());
  channels.handle('cancelClose', () => getMainWindow()?.handshake.cancel());
  channels.handle('ackCloseConfirm', () => getMainWindow()?.handshake.ack());

  channels.handle('logError', line => {
    // The page may send any shape. A missing line, for instance, is logged as an error from
    // `renderer` with an empty text.
    const { level, source, message } = (line ?? {}) as Record<string, unknown>;
    mainLog(
      levels.includes(level) ? (level as LogLevel) : 'error',
      typeof source === 'string' && source ? source : 'renderer',
      String(message ?? ''),
    );
  });
  channels.handle('notifyRendererAlive', () => {
    mainLog('info', 'window-lifecycle', 'renderer-alive');
    onRendererAlive();
  });
  channels.handle('getGpuStatus', async () => {
    // A browser that can't be described counts as one that lists no features, so `gpuCompositing`
    // becomes `unknown` and the page gets no error.
    const status = await describeBrowser().then(
      ({ gpuFeatureStatus }) => gpuFeatureStatus,
      () => ({}) as Record<string, string>,
    );
    return {
      softwareRender: isSoftwareRendering(status),
      gpuCompositing: status.gpu_compositing ?? 'unknown',
    };
  });

  channels.handle('minimizeWindow', async () => {
    const window = getMainWindow();
    if (!window) return noWindow;
    await window.main.minimize();
    return { success: true };
  });
  channels.handle('maximizeWindow', async () => {
    const window = getMainWindow();
    return window ? { success: true, isMaximized: await window.main.toggleMaximized() } : noWindow;
  });
  channels.handle('isWindowMaximized', async () => {
    const window = getMainWindow();
    return window
      ? { success: true, isMaximized: await window.main.isMaximized() }
      : { success: false, isMaximized: false };
  });
  channels.handle('frame.setBounds', bounds => {
    // Passes on just these four fields, so a window state among the bounds goes no further. The
    // move isn't awaited.
    const { left, top, width, height } = (bounds ?? {}) as FrameBounds;
    // A window that fills the screen refuses.
    getMainWindow()
      ?.main.setBounds({ left, top, width, height })
      .catch(() => {});
  });
  channels.handle('openInAppBrowser', async address => {
    try {
      // Throws on text that is no address. That, another protocol such as `file:`, and a page that
      // can't be loaded all end in the catch and reach the page as `success: false` with a
      // message.
      const { protocol, href } = new URL(address);
      if (protocol !== 'http:' && protocol !== 'https:') throw new Error('Unsupported URL protocol');
      const window = getMainWindow();
      if (!window) return noWindow;
      await window.guests.openBrowser(href);
      return { success: true };
    } catch (error) {
      return { success: false, error: errorMessage(error) };
    }
  });
  // The page sends the key under which it holds the file, since the file itself can't travel.
  channels.handle('getPathForFile', key => getMainWindow()?.main.pathOfFile(Number(key)) ?? '');
}
