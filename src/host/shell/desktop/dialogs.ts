import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { withFileExtension } from '@/common/fileName';
import { extensionOf } from '@/common/mediaTypes';
import { pathExists } from '../../pathExists';
import type { FileFilter } from '../../services';
import { findOnPath } from '../../systemPrograms.mjs';
import { readOutput, runPowerShell } from './run';

interface FolderOptions {
  title?: string;
  start?: string;
}

interface SaveOptions {
  title?: string;
  suggestedPath?: string;
  filters?: FileFilter[];
}

interface Dialogs {
  chooseFolder(options: FolderOptions): Promise<string | undefined>;
  chooseSaveFile(options: SaveOptions): Promise<string | undefined>;
}

const patterns = (extensions: readonly string[]) => extensions.map(extension => `*.${extension}`);

/**
 * Where the dialogs of Linux look for a folder. Elsewhere they remember. A path that ends with a separator makes them open
 * that folder; without one yad shows its recent files, and answers OK with nothing.
 */
const opened = (folder = homedir()) => join(folder, '/');

/** The dialogs of GNOME (zenity) and of yad, which share most of their words. */
function gtkDialogs(program: string, ...selection: string[]): Dialogs {
  const ask = (title = '', path = '', ...words: string[]) =>
    readOutput(program, [...selection, `--title=${title}`, `--filename=${path}`, ...words]);
  return {
    chooseFolder: ({ title, start }) => ask(title, opened(start), '--directory'),
    chooseSaveFile: ({ title, suggestedPath, filters = [] }) => {
      const types = filters.map(
        ({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions).join(' ')}`,
      );
      return ask(title, suggestedPath, '--save', '--confirm-overwrite', ...types);
    },
  };
}

function kdeDialogs(program: string): Dialogs {
  return {
    chooseFolder: ({ title = '', start }) =>
      readOutput(program, ['--title', title, '--getexistingdirectory', opened(start)]),
    chooseSaveFile: ({ title = '', suggestedPath = '', filters = [] }) => {
      const types = filters.map(({ name, extensions }) => `${name} (${patterns(extensions).join(' ')})`);
      return readOutput(program, ['--title', title, '--getsavefilename', suggestedPath, types.join('\n')]);
    },
  };
}

const macDialogs: Dialogs = {
  chooseFolder: ({ title = '' }) =>
    runAppleScript('POSIX path of (choose folder with prompt (item 1 of argv))', title),
  chooseSaveFile: ({ title = '', suggestedPath = '' }) =>
    runAppleScript(
      'POSIX path of (choose file name with prompt (item 1 of argv) default name (item 2 of argv))',
      title,
      suggestedPath.slice(dirname(suggestedPath).length).replace(/^\//, ''),
    ),
};

/** Comes to the front first: what is typed would go to the studio. */
export function runAppleScript(expression: string, ...values: (string | undefined)[]) {
  const given = values.filter(value => value !== undefined);
  const lines = ['on run argv', 'activate', expression, 'end run'].flatMap(line => ['-e', line]);
  return readOutput('osascript', [...lines, ...given]);
}

/** Runs a script that shows a window over `$o`. Without an owner it would open behind the studio. */
export function runWithOwner(script: string, values: Record<string, string>) {
  const owner =
    'Add-Type -AssemblyName System.Windows.Forms; $o = New-Object System.Windows.Forms.Form -Property @{TopMost=$true; ShowInTaskbar=$false; Opacity=0}; $o.Show(); $o.Activate(); ';
  return runPowerShell(owner + script, values);
}

const printWhenChosen = (value: string) => ` if ($d.ShowDialog($o) -eq 'OK') { $d.${value} } else { exit 1 }`;

const windowsDialogs: Dialogs = {
  chooseFolder: ({ title = '' }) =>
    runWithOwner(
      `$d = New-Object System.Windows.Forms.FolderBrowserDialog; $d.Description = $env:TITLE;${printWhenChosen('SelectedPath')}`,
      { TITLE: title },
    ),
  chooseSaveFile: ({ title = '', suggestedPath = '', filters = [] }) =>
    runWithOwner(
      `$d = New-Object System.Windows.Forms.SaveFileDialog; $d.Title = $env:TITLE; $d.Filter = $env:TYPES; if ($env:START) { $d.InitialDirectory = Split-Path $env:START; $d.FileName = Split-Path $env:START -Leaf };${printWhenChosen('FileName')}`,
      {
        TITLE: title,
        START: suggestedPath,
        TYPES: filters.map(({ name, extensions }) => `${name}|${patterns(extensions).join(';')}`).join('|'),
      },
    ),
};

/**
 * A folder that is marked in the list is answered as if it were the file, and only Windows gives a name that was typed
 * anew its extension.
 */
export async function chooseSaveFile(
  dialogs: Pick<Dialogs, 'chooseSaveFile'>,
  options: SaveOptions,
): Promise<string | undefined> {
  const answer = await dialogs.chooseSaveFile(options);
  if (!answer) return undefined;
  const { suggestedPath, filters = [] } = options;
  const extensions = filters.flatMap(filter => filter.extensions);
  const isFolder = (await stat(answer).catch(() => undefined))?.isDirectory();
  let path = answer;
  if (isFolder && suggestedPath) path = join(answer, basename(suggestedPath));
  else if (!extensions.includes(extensionOf(answer))) path = withFileExtension(answer, extensions[0]);
  // The user has been asked whether to replace what he named, not this file.
  const isUnasked = path !== answer && (await pathExists(path));
  return isUnasked ? chooseSaveFile(dialogs, { ...options, suggestedPath: path }) : path;
}

/** The dialogs of this machine. */
export function findDialogs(platform = process.platform): Dialogs {
  if (platform === 'darwin') return macDialogs;
  if (platform === 'win32') return windowsDialogs;
  const zenity = findOnPath('zenity');
  if (zenity) return gtkDialogs(zenity, '--file-selection');
  const kdialog = findOnPath('kdialog');
  if (kdialog) return kdeDialogs(kdialog);
  const yad = findOnPath('yad');
  // Enter alone does nothing in its name field.
  const hint = '--text=Ctrl+Enter 确定';
  if (yad) return gtkDialogs(yad, '--file', '--on-top', '--center', '--width=900', '--height=600', hint);
  throw new Error('系统中没有文件对话框程序，请安装 zenity、kdialog 或 yad');
}
