import type { Channels } from '../channels';
import { type Installation, pageAddresses } from '../installation';
import { mainLog } from '../mainLog';
import type { HostPaths } from '../services';
import type { AssetRequestHandler } from '../storage/assetProtocol';
import { createAccess, studioHost } from './access';
import { createBridgeSocket, type OpenPages } from './bridgeSocket';
import { pageSwitches, type RunningBrowser, startBrowser } from './browserProcess';
import { createCloseHandshake } from './closeHandshake';
import { createGatewayRoad } from './gatewayRoad';
import { createGuestWindows } from './guestWindow';
import { createMainWindow } from './mainWindow';
import { createPageFiles } from './pageFiles';
import { gatewayPlaces, pageScripts } from './pageScripts';
import { startServer, windowStartPath } from './server';
import type { StudioWindow } from './windowHandlers';

export interface ShellOptions {
  /** The browser for the window; without one the studio is served to a browser that the user opens. */
  program: string | undefined;
  /** Only without a window, where it is part of the pages' origin. */
  port: number;
  paths: Pick<HostPaths, 'pages' | 'browserProfile'>;
  installation: Installation;
  channels: Channels;
  answerAsset: AssetRequestHandler;
  isClosing(): boolean;
  markClosing(closing: true): void;
  /** The last window has closed. */
  onAllClosed(): void;
}

export interface StudioShell {
  pages: OpenPages;
  getWindow(): StudioWindow | undefined;
  /** Where a browser on this machine can enter. Holds the secret of this start. */
  address: string;
  stop(): Promise<void>;
}

/** The pages' own name and those of the gateway's road lead to whatever port the host got. */
const mapTo = (port: number) =>
  [studioHost, `*.${studioHost}`].map(name => `MAP ${name}:80 127.0.0.1:${port}`).join(',');

const mainWindowSize = { width: 1400, height: 900 };

/** Serves the studio and shows it. */
export async function openShell(options: ShellOptions): Promise<StudioShell> {
  const { program, paths, installation, channels, answerAsset } = options;
  const bridge = createBridgeSocket(channels);
  const access = createAccess(program ? studioHost : `${studioHost}:${options.port}`);
  const gateway = gatewayPlaces(installation);
  const gatewayRoad = createGatewayRoad(access.origin, gateway);
  const scripts = pageScripts({
    platform: process.platform,
    installation: pageAddresses(installation),
    gateway,
    gatewayRoad: gatewayRoad.prefix,
    hasWindow: program !== undefined,
  });
  let window: StudioWindow | undefined;

  const server = await startServer(program ? 0 : options.port, {
    access,
    bridge,
    answerAsset,
    gatewayRoad,
    servePageFile: createPageFiles(paths.pages, scripts),
    windowAdmitted: program ? async () => window?.main.admitted : undefined,
  });

  function openWindow(browserProgram: string): RunningBrowser {
    const browser = startBrowser({
      program: browserProgram,
      profile: paths.browserProfile,
      address: access.origin + windowStartPath,
      size: mainWindowSize,
      switches: [`--host-resolver-rules=${mapTo(server.port)}`, ...pageSwitches()],
    });
    const main = createMainWindow(browser.pipe, {
      origin: access.origin,
      secret: access.secret,
      isClosing: options.isClosing,
      onCloseRequested: () => handshake.request(),
      onCrashed: (reason, exitCode) =>
        mainLog('error', 'render-process-gone', `${reason} (exitCode=${exitCode})`),
      // Windows over the main one close with it.
      onClosed: () => browser.pipe.tell('Browser.close'),
    });
    const handshake = createCloseHandshake({
      ask: () => bridge.latest()?.push('onShowCloseConfirm'),
      close() {
        options.markClosing(true);
        void main.close().catch(() => {});
      },
    });
    window = { main, handshake, guests: createGuestWindows(browser.pipe, main.page) };
    browser.ended
      .catch(error => mainLog('error', 'main', `The browser could not be started: ${error}`))
      .then(() => {
        window = undefined;
        options.onAllClosed();
      });
    return browser;
  }
  const browser = program ? openWindow(program) : undefined;

  return {
    pages: bridge,
    getWindow: () => window,
    address: `${access.origin}/?key=${access.secret}`,
    async stop() {
      await browser?.stop();
      await server.stop();
    },
  };
}
