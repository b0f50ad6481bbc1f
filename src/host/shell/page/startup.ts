import { createDesktopBridge } from './bridge';
import { connectToHost } from './connection';
import { loadAssetsEverywhere } from './elements';
import { openRequestRoads } from './requests';

loadAssetsEverywhere();
openRequestRoads();
globalThis.TavrelInstallation = tavrelFacts.installation;

// Frames talk to the page that holds them, not to the host.
if (window.top === window) {
  globalThis.DesktopBridge = createDesktopBridge(connectToHost(), tavrelFacts.platform);
}
