/*
 * Ties a page's session and its window together behind one object. Attaching gives the session id,
 * which goes with the page's commands and filters its events. Window state, window size and
 * closing are commands to the browser itself, and those for the window first ask which window
 * holds the target.
 */
import type { BrowserPipe } from './browserPipe';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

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
  windowState(): Promise<WindowState>;
  setWindowState(state: WindowState): Promise<void>;
  setWindowSize(size: { width: number; height: number }): Promise<void>;
  close(): Promise<void>;
}

export async function attachToPage(pipe: BrowserPipe, targetId: string): Promise<BrowserPage> {
  const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
    targetId,
    flatten: true,
  });
  const getWindow = () =>
    pipe.send<{ windowId: number; bounds: { windowState: WindowState } }>('Browser.getWindowForTarget', {
      targetId,
    });
  // The window id is asked for each time, since a page can move to another window.
  const setBounds = async (bounds: object) => {
    const { windowId } = await getWindow();
    await pipe.send('Browser.setWindowBounds', { windowId, bounds });
  };

  return {
    targetId,
    sessionId,
    send: (method, params) => pipe.send(method, params, sessionId),
    on: (method, listener) =>
      pipe.on(method, (event: never, from) => {
        // Listeners on the pipe are kept by method, so without this test a page would hear the
        // events of others.
        if (from === sessionId) listener(event);
      }),
    windowState: async () => (await getWindow()).bounds.windowState,
    // State and size go in separate commands: the browser refuses a size together with a state
    // other than "normal".
    setWindowState: windowState => setBounds({ windowState }),
    setWindowSize: setBounds,
    close: async () => {
      await pipe.send('Target.closeTarget', { targetId });
    },
  };
}
