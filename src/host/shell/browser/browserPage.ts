/*
 * Attaches to one page over the shared pipe and wraps it in an object bound to that page. The
 * session that attaching yields goes with the page's own commands and picks out its events. Window
 * bounds and closing are asked of the browser itself, by window or target id, without that
 * session.
 */
import type { BrowserPipe } from './browserPipe';

export interface WindowBounds {
  left: number;
  top: number;
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

export interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  title: string;
  openerId?: string;
}

/** One page of the browser and the window that shows it. */
export interface BrowserPage {
  readonly targetId: string;
  readonly sessionId: string;
  send<Result = unknown>(method: string, params?: Record<string, unknown>): Promise<Result>;
  on<Event>(method: string, listener: (event: Event) => void): void;
  getBounds(): Promise<WindowBounds>;
  /** Either the state or the rest: the browser takes no other state than "normal" together with a size. */
  setBounds(bounds: Partial<WindowBounds>): Promise<void>;
  close(): Promise<void>;
}

export async function attachToPage(pipe: BrowserPipe, targetId: string): Promise<BrowserPage> {
  // With `flatten` the session's messages travel over the same pipe and carry a `sessionId` field.
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const getWindow = () =>
    pipe.send<{ windowId: number; bounds: WindowBounds }>('Browser.getWindowForTarget', { targetId });

  return {
    targetId,
    sessionId,
    send: (method, params) => pipe.send(method, params, sessionId),
    on: (method, listener) =>
      pipe.on(method, (event: never, from) => {
        // The pipe tells listeners by method name alone, so events of other pages arrive here too.
        if (from === sessionId) listener(event);
      }),
    getBounds: async () => (await getWindow()).bounds,
    async setBounds(bounds) {
      // Looked up for each change, so no window id is kept that could go stale.
      const { windowId } = await getWindow();
      await pipe.send('Browser.setWindowBounds', { windowId, bounds });
    },
    close: async () => {
      await pipe.send('Target.closeTarget', { targetId });
    },
  };
}
