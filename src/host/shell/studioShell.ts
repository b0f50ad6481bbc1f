/*
 * Starts serving the studio and, when the entrance brings a browser, takes charge of its window.
 * The order follows what each part needs: the bridge comes first, because the last-save signal,
 * the window's close question and the server all use it, and `serve` comes last, once the roads,
 * the scripts and the window exist. The `window` variable is shared state: it is cleared when the
 * browser ends, and both the returned getter and the server's admission read it at the moment of
 * the call.
 */
import type { Application } from '../application';
import type { Channels } from '../channels';
import type { WatchedWindow } from '../diagnostics/records';
import { type Installation, pageAddresses } from '../installation';
import type { AssetRequestHandler } from '../storage/assetProtocol';
import type { VectorPictures } from '../storage/vectorPictures';
import type { Entrance } from './entrance';
import { registerLastSave } from './lastSave';
import { type AgentRoad, createAgentRoad } from './server/agentRoad';
import { createBridgeSocket, type OpenPages } from './server/bridgeSocket';
import { createGatewayRoad } from './server/gatewayRoad';
import { createPageFiles, type PageSource } from './server/pageFiles';
import { agentFrameScriptFor, gatewayPlaces, pageScripts } from './server/pageScripts';
import { createPictureRoads } from './server/pictureRoads';
import { openStudioWindow, type StudioWindow } from './window/studioWindow';
import { watchWindow } from './window/watchedWindow';

export interface ShellOptions {
  application: Application;
  pages: PageSource;
  installation: Installation;
  channels: Channels;
  answerAsset: AssetRequestHandler;
  vectorPictures: VectorPictures;
  /** Names the agent's page. */
  agentKey: string;
}

export interface StudioShell {
  pages: OpenPages;
  /** Answers nothing once the window is closed. */
  getMainWindow(): StudioWindow | undefined;
  /** Undefined when the studio runs without a window. */
  watchedWindow: WatchedWindow | undefined;
  agentRoad: AgentRoad;
}

/** Begins to serve the studio, and takes charge of its window. */
export function openShell(entrance: Entrance, options: ShellOptions): StudioShell {
  const { access, server, browser, isFrameless } = entrance;
  const { application, pages, installation, channels, answerAsset, vectorPictures } = options;
  const bridge = createBridgeSocket(channels);
  application.onSignal(registerLastSave(channels, bridge));
  const gateway = gatewayPlaces(installation);
  const gatewayRoad = createGatewayRoad(access.origin, gateway);
  // Stays a promise, because the answer about the frame may come later. `createPageFiles` gets the
  // promise itself, so setting up the server doesn't wait for it.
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
  const agentRoad = createAgentRoad({
    studioOrigin: access.origin,
    key: options.agentKey,
    script: agentFrameScriptFor({
      platform: process.platform,
      hasWindow: browser !== undefined,
      studioOrigin: access.origin,
      devUi: process.env.TAVREL_QEL_DEV_UI === '1',
    }),
  });
  let window = browser && openStudioWindow(browser.pipe, { access, bridge, application });
  // First, so that a browser which has died leaves its marker before the host quits.
  const watchedWindow = browser && window && watchWindow(browser, window.main.page);
  let isQuitting = false;
  application.onQuit(() => {
    isQuitting = true;
  });
  void browser?.ended.then(failure => {
    window = undefined;
    // A second request would end the process before the agent has stopped.
    if (isQuitting) return;
    // An end without a failure, or during closing, is a normal exit. After a confirmed close, for
    // example, `markClosing` runs, the page's target goes, the browser is told to close, and its
    // end arrives here and quits the application. Any other end is reported to the user.
    if (!failure || application.isClosing()) return application.quit();
    console.error(`The studio has no window: ${failure}`);
    application.fail('Tavrel 的窗口意外关闭了。已经保存的内容不会丢失，请重新打开 Tavrel。');
  });

  server.serve({
    access,
    bridge,
    answerAsset,
    gatewayRoad,
    agentRoad,
    answerPicture: createPictureRoads(vectorPictures),
    servePageFile: createPageFiles(pages, scripts, [agentRoad.origin]),
    // Without a browser, or after it has ended, the chain yields undefined and the answer is false
    // instead of an error.
    admitWindow: async () => (await window?.main.admit()) ?? false,
  });
  return { pages: bridge, getMainWindow: () => window, watchedWindow, agentRoad };
}
