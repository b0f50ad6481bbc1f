import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Desktop } from '../../services';
import type { StudioWindow } from '../window/studioWindow';
import { readClipboardFiles, readClipboardImage, writeClipboardImage } from './clipboard';
import { chooseSaveFile, findDialogs } from './dialogs';
import { launch } from './run';

/** Hands a file, folder or address to the program that the system has for it. */
function openWithSystem(...args: string[]): Promise<void> {
  if (process.platform === 'darwin') return launch('open', args);
  // The explorer answers 1 also when all went well.
  if (process.platform === 'win32') return launch('explorer.exe', args, { ignoreExitCode: true });
  return launch('xdg-open', args);
}

async function revealInFolder(path: string): Promise<void> {
  if (process.platform === 'darwin') return openWithSystem('-R', path);
  if (process.platform === 'win32') return openWithSystem(`/select,${path}`);
  const fileManager = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1'];
  const showItems = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems'];
  const items = [`array:string:${pathToFileURL(path).href}`, 'string:'];
  // A desktop whose file manager can't select a file still shows its folder.
  await launch('dbus-send', [...fileManager, ...showItems, ...items]).catch(() =>
    openWithSystem(dirname(path)),
  );
}

/** Without a window there is nobody to answer a dialog, so each counts as cancelled. */
export function createDesktop(getMainWindow: () => StudioWindow | undefined, quit: () => void): Desktop {
  async function window() {
    const current = getMainWindow();
    if (!current) throw new Error('窗口不存在');
    return current;
  }
  let isAsking = false;
  /** Dialogs don't lock the window: another click would open a second one over the first. */
  async function askOnce(ask: () => Promise<string | undefined>): Promise<string | undefined> {
    if (isAsking || !getMainWindow()) return undefined;
    isAsking = true;
    try {
      return await ask();
    } finally {
      isAsking = false;
    }
  }
  return {
    chooseFolder: (_, options) => askOnce(() => findDialogs().chooseFolder(options)),
    chooseSaveFile: (_, options) => askOnce(() => chooseSaveFile(findDialogs(), options)),
    openPath: path => openWithSystem(path),
    revealInFolder,
    openAddress: address => openWithSystem(address),
    readClipboardImage: async () => readClipboardImage(await (await window()).main.page),
    writeClipboardImage: async png => writeClipboardImage(await (await window()).main.page, png),
    readClipboardFiles,
    openGuestWindow: async options => (await window()).guests.openGuest(options),
    describeBrowser: async () => (await window()).main.describeBrowser(),
    quit,
  };
}
