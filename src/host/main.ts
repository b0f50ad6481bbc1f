/**
 * The host process. `npm start` builds what changed and runs it. `--no-window` runs it without a window and prints the
 * address under which a browser on this machine can use the studio; `--web` serves the browser edition beside it;
 * `--verbose` shows the whole log.
 */
import './earlyCrashLog';
import { quietenConsole } from '@/common/log';
import { createApplication } from './application';
import { markBootMilestone } from './bootMilestones';
import { findHostPaths } from './folders';
import { logFolder, writeLogsTo } from './mainLog';
import { isOpenAlready } from './openHost.mjs';
import { installProcessErrorHandlers } from './processErrors';
import { isHeadless } from './shell/browser/browserProcess';
import { showErrorBox } from './shell/desktop/errorBox';
import { openEntrance } from './shell/entrance';
import { claimUserData } from './singleInstance';
import { findChromium } from './systemPrograms.mjs';

/** The port is part of the pages' origin, and so of where a browser keeps their databases. */
const usualPort = 47810;
const webPort = process.argv.includes('--web') ? Number(process.env.TAVREL_WEB_PORT) || 47811 : undefined;

function chooseBrowser(): string | undefined {
  if (process.argv.includes('--no-window')) return undefined;
  const hasDisplay =
    process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY || isHeadless();
  const program = findChromium();
  if (hasDisplay && program) return program;
  console.log(hasDisplay ? 'No Chromium-family browser was found.' : 'This machine has no display.');
  return undefined;
}

const program = chooseBrowser();

/** Who started the studio from an icon sees no terminal. */
async function tellUser(text: string): Promise<void> {
  if (program && !isHeadless()) await showErrorBox(program, 'Tavrel', text).catch(() => {});
}

async function start() {
  const paths = findHostPaths();
  if (!process.argv.includes('--verbose')) quietenConsole();
  writeLogsTo(paths.userData);
  let endByFault: () => void = () => process.exit(1);
  installProcessErrorHandlers(() => endByFault());
  let focusWindow = () => {};
  const release = await claimUserData(paths.userData, () => focusWindow());
  if (!release) {
    console.log(isOpenAlready);
    if (webPort) console.log('Close it first: the browser edition starts together with the studio.');
    return;
  }
  markBootMilestone('app-ready');

  const application = createApplication(text => {
    // The user may open the studio again before this text is closed.
    release();
    return tellUser(text);
  });
  endByFault = () =>
    application.fail(`工作室遇到错误，已经关闭。请重新打开；详情记录在 ${logFolder(paths.userData)}`);
  const port = Number(process.env.TAVREL_PORT) || usualPort;
  const entrance = await openEntrance({ program, profile: paths.browserProfile, port });
  application.onQuit(entrance.stop);

  // The rest loads while the browser starts.
  const { openStudio } = await import('./studio');
  const { getMainWindow } = await openStudio({ application, paths, entrance, program, webPort });
  focusWindow = () => void getMainWindow()?.main.focus();
  console.log(
    program
      ? 'The studio opens in its own window.'
      : `Open the studio in a browser on this machine: ${entrance.access.address}`,
  );
}

start().catch(async error => {
  const isTaken = error?.code === 'EADDRINUSE';
  const variable = error?.port === webPort ? 'TAVREL_WEB_PORT' : 'TAVREL_PORT';
  const reason = isTaken ? `port ${error.port} is in use. ${variable} sets another one` : error?.message;
  console.error(`The studio could not start: ${reason ?? error}`);
  await tellUser(`工作室无法启动：${reason ?? error}`);
  process.exit(1);
});
