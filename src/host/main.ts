/**
 * The host process. `npm start` builds what changed and runs it; `npm start -- --no-window` runs it without a window
 * and prints the address under which a browser on this machine can use the studio.
 */
import './earlyCrashLog';
import { existsSync } from 'node:fs';
import { version } from '../../package.json';
import { markBootMilestone } from './bootMilestones';
import { runBootResourceCheck } from './bootResources';
import { createChannels } from './channels';
import { createSignedAdminApi } from './cloud/signedAdminApi';
import { getFfmpegPath, getYtDlpPath } from './companionPrograms';
import { createBreadcrumbs } from './diagnostics/breadcrumbs';
import { families } from './families';
import { findHostPaths, isPackaged, resourcesPath } from './folders';
import { createCurrentAccount } from './gateway/currentAccount';
import { readInstallation, startPracticeServices } from './installation';
import { mainLog, writeLogsTo } from './mainLog';
import { installProcessErrorHandlers } from './processErrors';
import type { HostServices } from './services';
import { extraSwitches } from './shell/browserProcess';
import { registerCredentialHandlers } from './shell/credentials';
import { createDesktop } from './shell/desktop';
import { showErrorBox } from './shell/errorBox';
import { openShell, type StudioShell } from './shell/studioShell';
import { registerWindowHandlers } from './shell/windowHandlers';
import { createShutdownController } from './shutdown';
import { claimUserData } from './singleInstance';
import { watchForSleep } from './sleepWatch';
import { registerAssetProtocol } from './storage/assetProtocol';
import { createHostStorage } from './storage/hostStorage';
import { findChromium } from './systemPrograms.mjs';

const paths = findHostPaths();
writeLogsTo(paths.userData);
installProcessErrorHandlers(code => process.exit(code));

let shell: StudioShell | undefined;
const getWindow = () => shell?.getWindow();
/** What was started, to be stopped before the process ends; the latest first. */
const stops: (() => unknown)[] = [];

let isClosing = false;
const shutdown = createShutdownController({
  markClosing: () => {
    isClosing = true;
  },
  runShutdownWork: () => Promise.all(stops.reverse().map(stop => stop())),
  quit,
});

function quit() {
  mainLog('info', 'lifecycle', 'before-quit');
  if (shutdown.onBeforeQuit()) return;
  mainLog('info', 'lifecycle', 'quit exitCode=0');
  process.exit(0);
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);

/** The port is part of the pages' origin, and so of where a browser keeps their databases. */
const usualPort = 47810;

function chooseBrowser(): string | undefined {
  if (process.argv.includes('--no-window')) return undefined;
  const hasDisplay =
    process.platform !== 'linux' ||
    process.env.DISPLAY ||
    process.env.WAYLAND_DISPLAY ||
    extraSwitches().some(word => word.startsWith('--headless'));
  const program = findChromium();
  if (hasDisplay && program) return program;
  console.log(hasDisplay ? 'No Chromium-family browser was found.' : 'This machine has no display.');
  return undefined;
}

async function start() {
  if (!(await claimUserData(paths.userData, () => void getWindow()?.main.focus()))) {
    console.log('The studio is open already. Its window comes to the front.');
    return;
  }
  markBootMilestone('app-ready');
  const program = chooseBrowser();
  await runBootResourceCheck(
    { resourcesPath: resourcesPath ?? '', platform: process.platform, isPackaged, exists: existsSync },
    {
      log: mainLog,
      showErrorBox: async (title, text) => void (program && (await showErrorBox(program, title, text))),
    },
  );
  const storage = createHostStorage(paths);
  storage.load();
  markBootMilestone('storage-config-loaded');

  let installation = readInstallation(paths.install);
  if (!installation) {
    const practice = await startPracticeServices(paths.userData);
    stops.push(practice.stop);
    installation = practice.installation;
  }
  const account = createCurrentAccount();
  const services: HostServices = {
    paths,
    storage,
    installation,
    version,
    account,
    adminApi: createSignedAdminApi({ installation, userData: paths.userData }),
    desktop: createDesktop(getWindow, quit),
    getFfmpegPath,
    getYtDlpPath,
    mainPage: () => shell?.pages.latest(),
  };
  markBootMilestone('init-services');

  const channels = createChannels();
  shell = await openShell({
    program,
    port: Number(process.env.TAVREL_PORT) || usualPort,
    paths,
    installation,
    channels,
    answerAsset: registerAssetProtocol(paths, storage),
    isClosing: () => isClosing,
    markClosing: () => {
      isClosing = true;
    },
    onAllClosed: quit,
  });
  stops.push(shell.stop);
  markBootMilestone('window-created');
  // In the same turn as the window: no page may ask before every family is there.
  registerWindowHandlers(channels, {
    getWindow,
    breadcrumbs: createBreadcrumbs(),
    describeBrowser: services.desktop.describeBrowser,
  });
  registerCredentialHandlers(channels, paths.userData);
  for (const register of families) register(channels, services);
  markBootMilestone('handlers-registered');

  stops.push(
    watchForSleep(() => {
      for (const page of shell?.pages.all() ?? []) page.push('onPowerGap', 'resume');
    }),
  );
  if (!program) console.log(`Open the studio in a browser on this machine: ${shell.address}`);
}

start().catch(error => {
  console.error(`The studio could not start: ${error instanceof Error ? error.message : error}`);
  process.exit(1);
});
