/**
 * The host process. `npm start` builds what changed and runs it. `--no-window` runs it without a window and prints the
 * address under which a browser on this machine can use the studio; `--web` serves the browser edition beside it;
 * `--verbose` shows the whole log.
 */
import './earlyCrashLog';
import { quietenConsole } from '@/common/log';
import { createApplication, endProcess } from './application';
import { markBootMilestone } from './bootMilestones';
import { findHostPaths, isPackaged } from './folders';
import { logFolder, writeLogsTo } from './mainLog';
import { isOpenAlready } from './openHost.mjs';
import { installProcessErrorHandlers } from './processErrors';
import { isHeadless } from './shell/browser/browserProcess';
import { findStudioBrowser } from './shell/browser/studioBrowser';
import { hasSystemMessages, showErrorBox } from './shell/desktop/errorBox';
import { openAddress } from './shell/desktop/openWithSystem';
import { openEntrance } from './shell/entrance';
import { claimUserData } from './singleInstance';
import { relaunchExitCode } from './update/releases';

/** The port is part of the pages' origin, and so of where a browser keeps their databases. */
const usualPort = 47810;
const webPort = process.argv.includes('--web') ? Number(process.env.TAVREL_WEB_PORT) || 47811 : undefined;

const wantsWindow = !process.argv.includes('--no-window');
let program: string | undefined;
let giveBackUserData = () => {};

async function chooseBrowser(profile: string): Promise<string | undefined> {
  const found = await findStudioBrowser(profile);
  if (found && hasDisplay()) return found;
  if (hasSystemMessages)
    throw new Error('没有找到能显示窗口的浏览器。请安装 Google Chrome 或 Microsoft Edge，再打开 Tavrel');
  console.log(hasDisplay() ? 'No Chromium-family browser was found.' : 'This machine has no display.');
  return undefined;
}

const hasDisplay = () =>
  process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY || isHeadless();

/** Who started the studio from an icon sees no terminal. */
async function tellUser(text: string): Promise<void> {
  if (wantsWindow && !isHeadless()) await showErrorBox(program, 'Tavrel', text).catch(() => {});
}

function end(): void {
  // The process may go on for a while, and the user open the studio again.
  giveBackUserData();
  endProcess();
}

/** The last words of a studio that can't go on. The user may open it again before they are closed. */
function tellFault(text: string): Promise<void> {
  giveBackUserData();
  return tellUser(text);
}

/** Ends a studio that can't go on. Once it has started anything, that is stopped first. */
let fail = (text: string): void => {
  process.exitCode = 1;
  void tellFault(text).finally(end);
};

async function start() {
  const paths = findHostPaths();
  // First: on Linux it also shows why the rest fails.
  if (wantsWindow) program = await chooseBrowser(paths.browserProfile);
  if (!process.argv.includes('--verbose')) quietenConsole();
  writeLogsTo(paths.userData);
  installProcessErrorHandlers(() =>
    fail(`Tavrel 遇到错误，已经关闭。请重新打开；详情记录在 ${logFolder(paths.userData)}`),
  );
  let onSecondStart = () => {};
  const release = await claimUserData(paths.userData, () => onSecondStart());
  if (!release) {
    console.log(isOpenAlready);
    if (webPort) console.log('Close it first: the browser edition starts together with the studio.');
    return;
  }
  giveBackUserData = release;
  markBootMilestone('app-ready');

  const application = createApplication({ tellUser: tellFault, end });
  fail = application.fail;
  const port = Number(process.env.TAVREL_PORT) || usualPort;
  const opening = openEntrance({ program, profile: paths.browserProfile, port });
  // Who waits for it hears of its failure.
  opening.catch(() => {});
  application.onQuit(async () => (await opening).stop());

  // The rest loads while the browser starts.
  const { openStudio } = await import('./studio');
  const { getMainWindow } = await openStudio({ application, paths, opening, program, webPort });
  const { access, silence } = await opening;
  const showStudio = async () => {
    const window = getMainWindow();
    if (window) await window.main.focus();
    else if (silence) await openAddress(access.address, program);
  };
  onSecondStart = () => {
    if (!application.isClosing()) void showStudio().catch(() => {});
    // This window is closing already: the launcher opens a new one.
    else if (isPackaged) process.exitCode ??= relaunchExitCode;
  };
  console.log(
    program && !silence
      ? 'The studio opens in its own window.'
      : `Open the studio in a browser on this machine: ${access.address}`,
  );
  if (!silence) return;
  await showStudio().catch(error => console.error(error));
  await tellUser(`浏览器没有打开 Tavrel 的窗口（${silence}）。Tavrel 会改在你平时用的浏览器里打开。`);
}

start().catch(error => {
  const isTaken = error?.code === 'EADDRINUSE';
  const variable = error?.port === webPort ? 'TAVREL_WEB_PORT' : 'TAVREL_PORT';
  const reason = error?.message ?? error;
  const isInUse = `port ${error?.port} is in use. ${variable} sets another one`;
  console.error(`The studio could not start: ${isTaken ? isInUse : reason}`);
  fail(`Tavrel 无法启动：${isTaken ? `端口 ${error.port} 已被占用，可用 ${variable} 换一个` : reason}`);
});
