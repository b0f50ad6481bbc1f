// Plain JavaScript: the scripts that install what lacks use it before anything is installed.
import { accessSync, constants, existsSync, readFileSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';

const browserNames = [
  'chromium',
  'google-chrome',
  'google-chrome-stable',
  'chromium-browser',
  'microsoft-edge',
];

/** Where macOS keeps those that show a window. */
export const macBrowsers = ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap(name =>
  ['/', homedir()].map(folder => join(folder, 'Applications', `${name}.app`, 'Contents', 'MacOS', name)),
);

const windowsBrowsers = [
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
  'Chromium\\Application\\chrome.exe',
];

/** Package managers that put their programs elsewhere, or onto the PATH of terminals that are opened later. */
function programFolders() {
  const folders = (process.env.PATH ?? '').split(delimiter);
  const { LOCALAPPDATA } = process.env;
  if (process.platform === 'darwin')
    // Before the PATH, where the plain one may lie, which burns no subtitles.
    return [...['/opt/homebrew', '/usr/local'].map(root => `${root}/opt/ffmpeg-full/bin`), ...folders];
  if (process.platform === 'win32' && LOCALAPPDATA)
    return [...folders, join(LOCALAPPDATA, 'Microsoft', 'WinGet', 'Links')];
  return folders;
}

/** @param {string} name @returns {string | undefined} */
export function findOnPath(name) {
  for (const folder of programFolders()) {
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

/**
 * A snap, or the script that stands for one: it can't write the studio's profile, and so shows no window of it.
 * @param {string} path
 */
export function isSnap(path) {
  if (path.startsWith('/snap/')) return true;
  try {
    return statSync(path).size < 20_000 && readFileSync(path, 'latin1').includes('/snap/');
  } catch {
    return false;
  }
}

/** The browser that shows the studio's window and runs its page tests. */
export function findChromium() {
  const installed = () => usualPlaces().find(path => existsSync(path));
  const named = process.env.TAVREL_BROWSER || (process.platform === 'darwin' ? installed() : undefined);
  if (named) return named;
  const found = browserNames.flatMap(name => findOnPath(name) ?? []);
  return found.find(path => !isSnap(path)) ?? installed() ?? found[0];
}
