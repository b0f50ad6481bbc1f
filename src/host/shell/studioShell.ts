import type { Application } from '../application';
import type { Channels } from '../channels';
import { type Installation, pageAddresses } from '../installation';
import { mainLog } from '../mainLog';
import type { AssetRequestHandler } from '../storage/assetProtocol';
import { type BridgeSocket, createBridgeSocket, type OpenPages } from './bridgeSocket';
import type { RunningBrowser } from './browserProcess';
import { createCloseHandshake } from './closeHandshake';
import type { Entrance } from './entrance';
import { createGatewayRoad } from './gatewayRoad';
import { createGuestWindows } from './guestWindow';
import { createMainWindow } from './mainWindow';
import { createPageFiles, type PageSource } from './pageFiles';
import { gatewayPlaces, pageScripts } from './pageScripts';
import type { StudioWindow } from './windowHandlers';

export interface ShellOptions {
  application: Application;
  pages: PageSource;
  installation: Installation;
  channels: Channels;
  answerAsset: AssetRequestHandler;
}

export interface StudioShell {
  pages: OpenPages;
  /** Nothing once it is closed. */
  getMainWindow(): StudioWindow | undefined;
}

/** Begins to serve the studio, and takes charge of its window. */
export function openShell(entrance: Entrance, options: ShellOptions): StudioShell {
  const { access, server, browser, isFrameless } = entrance;
  const { application, pages, installation, channels, answerAsset } = options;
  const bridge = createBridgeSocket(channels);
  const gateway = gatewayPlaces(installation);
  const gatewayRoad = createGatewayRoad(access.origin, gateway);
  const scripts = isFrameless.then(answer =>
    pageScripts({
      platform: process.platform,
      installation: pageAddresses(installation),
      gateway,
      gatewayRoad: gatewayRoad.prefix,
      hasWindow: browser !== undefined,
      isFrameless: answer,
    }),
  );
  let window = browser && openWindow(browser, entrance, bridge, application);
  void browser?.ended.then(failure => {
    if (failure && !application.isClosing()) {
      console.error(`The studio has no window: ${failure}`);
      process.exitCode = 1;
    }
    window = undefined;
    application.quit();
  });

  server.serve({
    access,
    bridge,
    answerAsset,
    gatewayRoad,
    servePageFile: createPageFiles(pages, scripts),
    windowAdmitted: async () => window?.main.admitted,
  });
  return { pages: bridge, getMainWindow: () => window };
}

function openWindow(
  { pipe }: RunningBrowser,
  { access }: Entrance,
  bridge: BridgeSocket,
  application: Application,
): StudioWindow {
  const main = createMainWindow(pipe, {
    origin: access.origin,
    secret: access.secret,
    isClosing: application.isClosing,
    onCloseRequested: () => handshake.requestCloseConfirm(),
    onCrashed: (reason, exitCode) =>
      mainLog('error', 'render-process-gone', `${reason} (exitCode=${exitCode})`),
    // Windows over the main one close with it.
    onClosed: () => pipe.tell('Browser.close'),
  });
  const handshake = createCloseHandshake({
    ask: () => bridge.latest()?.push('onShowCloseConfirm'),
    close() {
      application.markClosing();
      void main.close().catch(() => {});
    },
  });
  return { main, handshake, guests: createGuestWindows(pipe, main.page) };
}
