import { wait } from '@/common/async';
import { createLog } from '@/common/log';
import { isHeadless } from '../browser/browserProcess';
import { connectToXServer, type XServer } from './xServer';

const log = createLog('shell');

/** With this property a window says how much of a frame it wants. */
const frameHint = '_MOTIF_WM_HINTS';
const noFrame = [2, 0, 0, 0, 0];
const wholeFrame = [2, 0, 1, 0, 0];

const checkMs = 10;
/** A browser that has just been installed takes its time. */
const patienceMs = 10_000;

/** The browser's own window: the first one that has asked for a frame. It isn't on the screen yet. */
async function findWindow(server: XServer, browser: number): Promise<number> {
  for (;;) {
    for (const window of await server.newWindows()) {
      // Many windows are gone at once.
      const read = (property: string) => server.readProperty(window, property).catch(() => []);
      const [owner] = await read('_NET_WM_PID');
      if (owner === browser && (await read(frameHint)).length > 0) return window;
    }
    await wait(checkMs);
  }
}

async function askForNoFrame(server: XServer, browser: number): Promise<boolean> {
  const [windowManager] = await server.readProperty(server.root, '_NET_SUPPORTING_WM_CHECK');
  if (windowManager === undefined) return true;

  const window = await findWindow(server, browser);
  server.paintBlack(window);
  await server.writeProperty(window, frameHint, noFrame);
  while ((await server.readProperty(window, 'WM_STATE')).length === 0) await wait(checkMs);
  for (let checks = 30; checks > 0; checks--) {
    const [, , top = 0] = await server.readProperty(window, '_NET_FRAME_EXTENTS');
    if (top === 0) return true;
    await wait(checkMs);
  }
  await server.writeProperty(window, frameHint, wholeFrame);
  return false;
}

/**
 * Takes the system's frame from the studio's window, whose page has a title bar and edges of its own. Answers whether
 * that is done: where it isn't, the page leaves the window's buttons to the system.
 *
 * Only X11 lets one program change another's frame. An installed web app can draw into its title bar on every system
 * (`PWA.install`, display mode "window-controls-overlay"), but only behind a switch that browsers may drop, beside a
 * menu that offers to uninstall the studio, and with an entry in the system's menus that starts it without its host.
 */
export async function removeSystemFrame(browser: number): Promise<boolean> {
  if (isHeadless()) return true;
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  if (process.platform !== 'linux' || !DISPLAY || WAYLAND_DISPLAY) return false;
  let server: XServer | undefined;
  try {
    server = await connectToXServer(DISPLAY, AbortSignal.timeout(patienceMs));
    return await askForNoFrame(server, browser);
  } catch (error) {
    log.warn('The window keeps the frame of the system:', error);
    return false;
  } finally {
    server?.close();
  }
}
