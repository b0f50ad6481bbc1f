/*
 * Sets up a page before its own scripts run. Asset loading and requests are rewired in every page;
 * only the top one then connects to the host and publishes the bridge built on that connection.
 */
import { createDesktopBridge } from './bridge';
import { connectToHost } from './connection';
import { loadAssetsEverywhere } from './elements';
import { listenToMenuKeys } from './keys';
import { openRequestRoads } from './requests';
import { resizeByEdges } from './windowEdges';
import { behaveAsDesktopWindow, hideTheBrowser } from './windowHabits';

/**
 * `withFacts` in pageScripts.ts puts the `tavrelFacts` constant in front of this script.
 */
const { hasWindow, installation, isFrameless } = tavrelFacts;

loadAssetsEverywhere();
openRequestRoads();
globalThis.TavrelInstallation = installation;

// Frames talk to the page that holds them, not to the host.
if (window.top === window) {
  const host = connectToHost();
  const bridge = createDesktopBridge(host, tavrelFacts);
  globalThis.DesktopBridge = bridge;
  listenToMenuKeys(host);
  if (hasWindow) behaveAsDesktopWindow(host);
  if (isFrameless && bridge.frame) resizeByEdges(bridge.frame.setBounds);
} else if (hasWindow) {
  hideTheBrowser();
}
