/**
 * The host process. `npm start` builds what changed and runs it; `npm start -- --no-window` runs it without a window
 * and prints the address under which a browser on this machine can use the studio.
 */
import { createChannels } from './channels';
import { createSignedAdminApi } from './cloud/signedAdminApi';
import { families } from './families';
import { findHostPaths } from './folders';
import { createCurrentAccount } from './gateway/currentAccount';
import { pageAddresses, readInstallation, startPracticeServices } from './installation';
import { writeLogsTo } from './mainLog';
import type { HostServices } from './services';
import { createAccess, studioHost } from './shell/access';
import { createBridgeSocket } from './shell/bridgeSocket';
import { createGatewayRoad } from './shell/gatewayRoad';
import type { StartupFacts } from './shell/page/facts';
import startupScript from './shell/page/startup?page-script';
import workerScript from './shell/page/worker?page-script';
import { createPageFiles } from './shell/pageFiles';
import { startServer } from './shell/server';
import { registerAssetProtocol } from './storage/assetProtocol';
import { createHostStorage } from './storage/hostStorage';

const paths = findHostPaths();
writeLogsTo(paths.userData);
const installation =
  readInstallation(paths.install) ?? (await startPracticeServices(paths.userData)).installation;
const storage = createHostStorage(paths);
storage.load();

const port = Number(process.env.TAVREL_PORT ?? 47810);
const access = createAccess(`${studioHost}:${port}`);
const channels = createChannels();
const bridge = createBridgeSocket(channels);
const gatewayOrigins = [installation.accountSite, installation.productGateway, installation.makerGateway];
const facts: StartupFacts = {
  platform: process.platform,
  installation: pageAddresses(installation),
  gateway: {
    domain: installation.serviceDomain,
    origins: gatewayOrigins.map(address => new URL(address).origin),
  },
};
const withFacts = (script: string) => `{const tavrelFacts=${JSON.stringify(facts)};${script}}`;

const services = {
  paths,
  storage,
  installation,
  version: '2.0.15',
  adminApi: createSignedAdminApi({ installation, userData: paths.userData }),
  account: createCurrentAccount(),
  mainPage: bridge.latest,
} as HostServices;
for (const register of families) register(channels, services);

await startServer(port, {
  access,
  bridge,
  answerAsset: registerAssetProtocol(paths, storage),
  passToGateway: createGatewayRoad(facts.gateway),
  servePageFile: createPageFiles(paths.pages, {
    startup: withFacts(startupScript),
    worker: withFacts(workerScript),
  }),
});
console.log(`The studio is open at ${access.origin}/?key=${access.secret}`);
