/*
 * Ties the main window, the close handshake and the guest windows together. A close request goes
 * to the handshake, which asks the page over the bridge; a confirmation, or silence past the
 * patience, closes the main page, and the end of that page closes the browser.
 */
import type { Application } from '../../application';
import type { BrowserPipe } from '../browser/browserPipe';
import type { Access } from '../server/access';
import type { OpenPages } from '../server/bridgeSocket';
import { type CloseHandshake, createCloseHandshake } from './closeHandshake';
import { createGuestWindows, type GuestWindows } from './guestWindow';
import { createMainWindow, type MainWindow } from './mainWindow';

export interface StudioWindow {
  main: MainWindow;
  guests: GuestWindows;
  handshake: CloseHandshake;
}

export interface StudioWindowParts {
  access: Access;
  bridge: OpenPages;
  application: Application;
}

/** Takes charge of the studio's window: what closing it means, and the windows over it. */
export function openStudioWindow(
  pipe: BrowserPipe,
  { access, bridge, application }: StudioWindowParts,
): StudioWindow {
  const main = createMainWindow(pipe, {
    origin: access.origin,
    secret: access.secret,
    isClosing: application.isClosing,
    // The arrow puts off reading `handshake`, which is declared further down.
    onCloseRequested: () => handshake.requestCloseConfirm(),
    // Windows over the main one close with it.
    onClosed: () => pipe.tell('Browser.close'),
  });
  const handshake = createCloseHandshake({
    ask: () => bridge.latest()?.push('onShowCloseConfirm'),
    close() {
      // Comes before the close, so that a `beforeunload` dialog it raises is accepted and not
      // taken for a new request.
      application.markClosing();
      void main.close().catch(() => {});
    },
  });
  return { main, handshake, guests: createGuestWindows(pipe, main.page) };
}
