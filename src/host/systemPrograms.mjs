// Plain JavaScript: the scripts that install what lacks use it before anything is installed.
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const browserNames = ['chromium', 'google-chrome', 'chromium-browser', 'microsoft-edge'];

const macBrowsers = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
];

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

/** Windows and macOS don't put browsers on the PATH. */
function usualPlaces() {
  if (process.platform === 'darwin') return macBrowsers;
  if (process.platform !== 'win32') return [];
  const { PROGRAMFILES, 'PROGRAMFILES(X86)': programs32, LOCALAPPDATA } = process.env;
  const folders = [PROGRAMFILES, programs32, LOCALAPPDATA].filter(folder => folder !== undefined);
  return windowsBrowsers.flatMap(path => folders.map(folder => join(folder, path)));
}

/** The browser that shows the studio's window and runs its page tests. */
export function findChromium() {
  const found = process.env.TAVREL_BROWSER || browserNames.map(findOnPath).find(Boolean);
  return found ?? usualPlaces().find(path => existsSync(path));
}
