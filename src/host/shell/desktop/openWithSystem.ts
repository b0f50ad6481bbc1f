import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { macDefaultBrowser } from '../browser/studioBrowser';
import { launch } from './run';

type Command = [
  program: string,
  args: string[],
  options?: { ignoreExitCode?: boolean; isVerbatim?: boolean },
];

/**
 * The explorer takes a comma for the end of a path that isn't in quotes, doesn't understand a whole argument in quotes,
 * as Node would write it, and answers 1 also when all went well.
 */
const explorer = (path: string, word = ''): Command => [
  'explorer.exe',
  [`${word}"${path}"`],
  { ignoreExitCode: true, isVerbatim: true },
];

/** Hands a file or folder to the program that the system has for it. */
export function openPath(path: string): Promise<void> {
  if (process.platform === 'win32') return launch(...explorer(path));
  return launch(process.platform === 'darwin' ? 'open' : 'xdg-open', [path]);
}

/** How Windows and macOS show a file in its folder. */
export const revealCommand = (path: string, platform: 'win32' | 'darwin'): Command =>
  platform === 'win32' ? explorer(path, '/select,') : ['open', ['-R', path]];

export async function revealInFolder(path: string): Promise<void> {
  const { platform } = process;
  if (platform === 'win32' || platform === 'darwin') return launch(...revealCommand(path, platform));
  const fileManager = ['--session', '--print-reply', '--dest=org.freedesktop.FileManager1'];
  const showItems = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems'];
  const items = [`array:string:${pathToFileURL(path).href}`, 'string:'];
  // A desktop whose file manager can't select a file still shows its folder.
  await launch('dbus-send', [...fileManager, ...showItems, ...items]).catch(() => openPath(dirname(path)));
}

/** How an address opens in the user's own browser. `studioBrowser` draws the studio's window, if there is one. */
export async function addressCommand(
  address: string,
  studioBrowser: string | undefined,
  platform = process.platform,
): Promise<Command> {
  // The explorer would open the documents for an address with a question mark.
  if (platform === 'win32') return ['rundll32.exe', ['url.dll,FileProtocolHandler', address]];
  if (platform !== 'darwin') return ['xdg-open', [address]];
  const usual = studioBrowser ? await macDefaultBrowser() : undefined;
  // macOS would hand it to the studio's instance, where the user isn't logged in anywhere.
  return usual && studioBrowser?.startsWith(`${usual.path}/`)
    ? ['open', ['-n', '-b', usual.id, '--args', address]]
    : ['open', [address]];
}

export const openAddress = async (address: string, studioBrowser?: string): Promise<void> =>
  launch(...(await addressCommand(address, studioBrowser)));
