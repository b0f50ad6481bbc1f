// Plain JavaScript: the scripts that install what lacks use it before anything is installed.
import { accessSync, constants, existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

const browserNames = ['chromium', 'google-chrome', 'chromium-browser', 'microsoft-edge'];

/** Where macOS keeps those that show a window. */
export const macBrowsers = ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap(name =>
  ['/', homedir()].map(folder => join(folder, 'Applications', `${name}.app`, 'Contents', 'MacOS', name)),
);

const windowsBrowsers = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
];

/** @param {string} name @returns {string | undefined} */
export function findOnPath(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const file = join(folder, process.platform === 'win32' ? `${name}.exe` : name);
    try {
      accessSync(file, constants.X_OK);
      return file;
    } catch {}
  }
  return undefined;
}

/** Windows and macOS don't put browsers on the PATH. What a package manager for the Mac puts there is blocked. */
function usualPlaces() {
  if (process.platform === 'darwin') return macBrowsers;
  if (process.platform !== 'win32') return [];
  const { PROGRAMFILES, 'PROGRAMFILES(X86)': programs32, LOCALAPPDATA } = process.env;
  const folders = [PROGRAMFILES, programs32, LOCALAPPDATA].filter(folder => folder !== undefined);
  return windowsBrowsers.flatMap(path => folders.map(folder => join(folder, path)));
}

/** The browser that shows the studio's window and runs its page tests. */
export function findChromium() {
  const installed = () => usualPlaces().find(path => existsSync(path));
  const named = process.env.TAVREL_BROWSER || (process.platform === 'darwin' ? installed() : undefined);
  return named ?? browserNames.map(findOnPath).find(Boolean) ?? installed();
}
