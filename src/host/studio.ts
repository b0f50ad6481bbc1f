/*
 * Starts the host, from the check of its resources to a shell whose pages can call every handler.
 * The entrance and the installation are awaited together, then storage, services and shell are
 * made, each from the ones before. Some of them need each other, so `storage` and `shell` are read
 * through functions that may only be called once the variable is set. Work that has to be over
 * before pages come is awaited ahead of `openShell`; after it nothing is awaited.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { registerQelHandlers } from './agent/family';
import { readOrMakePageKey } from './agent/pageKey';
import type { Application } from './application';
import { markBootMilestone } from './bootMilestones';
import { runBootResourceCheck } from './bootResources';
import { createChannels } from './channels';
import { createInstallId } from './cloud/installId';
import { createSignedAdminApi } from './cloud/signedAdminApi';
import { getFfmpegPath, getYtDlpPath } from './companionPrograms';
import { startDiagnostics } from './diagnostics/start';
import { families } from './families';
import { developmentServer, isPackaged, resourcesPath } from './folders';
import { createCurrentAccount } from './gateway/currentAccount';
import { type Installation, readInstallation, startPracticeServices } from './installation';
import { mainLog } from './mainLog';
import { withModelFiles } from './media/depth/modelSets';
import type { HostPaths, HostServices } from './services';
import { registerCredentialHandlers } from './shell/desktop/credentials';
import { createDesktop } from './shell/desktop/desktop';
import { showErrorBox } from './shell/desktop/errorBox';
import type { Entrance } from './shell/entrance';
import { builtPages, developmentPages } from './shell/server/pageFiles';
import { openShell, type StudioShell } from './shell/studioShell';
import { registerWindowHandlers } from './shell/window/windowHandlers';
import { watchForSleep } from './sleepWatch';
import { registerAssetProtocol } from './storage/assetProtocol';
import { createMediaGc } from './storage/collection/mediaGc';
import { registerMediaGcHandlers } from './storage/collection/mediaGcHandlers';
import { createHostStorage, type HostStorage } from './storage/hostStorage';
import { removeJobFiles, removeLeftovers } from './storage/leftovers';
import { getAppVersion } from './update/appVersion';
import { openReleases } from './update/releases';
import { startTrial } from './update/trial';
import { registerUpdateHandlers } from './update/updateHandlers';

export interface StudioOptions {
  application: Application;
  paths: HostPaths;
  /**
   * Comes as a promise, so the opening can go on during the resource check. If it fails, so does
   * `openStudio`.
   */
  opening: Promise<Entrance>;
  /** The browser that is to show the window, if there is one. */
  program: string | undefined;
  /** Where the browser edition is served beside the studio, if it is. */
  webPort: number | undefined;
}

/**
 * A configured installation wins. Without one the practice services are started in this process
 * and stopped when the application quits.
 */
async function findInstallation({
  application,
  paths: { install, userData, pages },
  webPort,
}: StudioOptions): Promise<Installation> {
  const configured = readInstallation(install);
  // Refused before anything has been started, so there is nothing to stop on this way out.
  if (configured && webPort)
    throw new Error(
      '--web needs the practice services. A configured installation serves its own browser edition',
    );
  if (configured) return configured;
  const practice = await startPracticeServices(userData);
  // Registered before the web edition is served: if that fails, for instance because the port is
  // taken, the practice services still stop at quitting.
  application.onQuit(practice.stop);
  if (webPort) {
    const web = await practice.serveWeb({ port: webPort, pages });
    application.onQuit(web.stop);
    console.log(`The browser edition answers at ${web.address}`);
  }
  return practice.installation;
}

/** Makes the host's services in their order, and lets the pages in once every handler family is there. */
export async function openStudio(options: StudioOptions): Promise<StudioShell> {
  const { application, paths, program } = options;
  // Comes first, so that the installation is looked up, and practice services are started, only
  // after the check has passed.
  await runBootResourceCheck(
    { resourcesPath: resourcesPath ?? '', platform: process.platform, isPackaged, exists: existsSync },
    {
      log: mainLog,
      // Takes `program` directly, as the desktop service that shows things later doesn't exist
      // yet.
      showErrorBox: (title, text) => showErrorBox(program, title, text),
    },
  );
  const [entrance, installation] = await Promise.all([options.opening, findInstallation(options)]);
  const hasWindow = entrance.browser !== undefined;
  const version = getAppVersion();
  mainLog('info', 'Version', `${version} (${paths.install})`);
  const releases = openReleases(paths.userData);
  // The trial is ended by a page and not by this function: `endTrial` is handed to the window
  // handlers below as `onRendererAlive`.
  const endTrial = startTrial({ releases, version, hasWindow, application });
  // The collector and the storage need each other. The functions put off reading `storage` until
  // they are called; a call before the next statement has run would throw, since the constant has
  // no value yet.
  const mediaGc = createMediaGc({
    places: () => storage.places(),
    presenceOf: root => storage.presenceOf(root),
    paths,
    version,
    hasWindow,
    getInstallId: createInstallId(paths.userData),
  });
  const storage: HostStorage = createHostStorage(paths, mediaGc);
  storage.load();
  // Not waited for, so the start doesn't depend on how long the tidying takes. It comes after
  // `load`, as it is given the storage.
  void removeLeftovers(storage, paths.userData);
  markBootMilestone('storage-config-loaded');

  // Waited for, unlike the leftovers: no handler is there yet that could begin a job, so no
  // running job loses its files. A failure is only logged, and the start goes on.
  await removeJobFiles(paths.jobs).catch(error => mainLog('warn', 'jobs', String(error)));
  const channels = createChannels();
  // Declared ahead of the services, whose functions reach the shell through this variable. Until
  // `openShell` has returned there is no main window and the list of pages is empty.
  let shell: StudioShell | undefined;
  const getMainWindow = () => shell?.getMainWindow();
  const services: HostServices = {
    paths,
    storage,
    installation,
    version,
    account: createCurrentAccount(),
    adminApi: createSignedAdminApi({ installation, userData: paths.userData }),
    desktop: createDesktop(getMainWindow, program, application.quit),
    getFfmpegPath,
    getYtDlpPath,
    openPages: () => shell?.pages.all() ?? [],
    // Asks for the open pages at each call, so a page that was opened later is told too. Before
    // the shell is there the message reaches nobody and is not kept.
    tellPages(member, ...payload) {
      for (const page of services.openPages()) page.push(member, ...payload);
    },
  };
  markBootMilestone('init-services');

  // The services must be complete here, because the page files are built with them. From this call
  // to the end there must be no `await`: it would give a page's request a turn before its handler
  // is registered.
  shell = openShell(entrance, {
    application,
    pages: withModelFiles(
      developmentServer ? developmentPages(developmentServer) : builtPages(paths.pages),
      services,
    ),
    installation,
    channels,
    answerAsset: registerAssetProtocol(paths, storage),
    vectorPictures: storage.vectorPictures,
    agentKey: readOrMakePageKey(join(paths.userData, 'qel', 'page-key')),
  });
  markBootMilestone('window-created');
  // In the same turn as the window: no page may ask before every family is there.
  registerWindowHandlers(channels, {
    getMainWindow,
    onRendererAlive: endTrial,
    describeBrowser: services.desktop.describeBrowser,
  });
  // This call and the one for the agent take parts of the shell, so they can't move above
  // `openShell`.
  startDiagnostics(channels, services, application, shell.watchedWindow);
  registerCredentialHandlers(channels, paths.userData, services.openPages);
  registerMediaGcHandlers(channels, mediaGc);
  registerUpdateHandlers(channels, services, application);
  registerQelHandlers(channels, services, application, shell.agentRoad);
  // The families get by with channels and services. Handlers that also need the application, the
  // shell or the collector are registered one by one above.
  for (const register of families) register(channels, services);
  markBootMilestone('handlers-registered');

  watchForSleep(() => services.tellPages('onPowerGap', 'resume'));
  return shell;
}
