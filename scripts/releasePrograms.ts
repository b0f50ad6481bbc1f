import { spawnSync } from 'node:child_process';
import { cpSync, existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export interface ProgramSources {
  platform: NodeJS.Platform;
  arch: string;
  /** Node's own program. */
  node: string;
  /** The folder with ffmpeg and yt-dlp. */
  externals: string;
}

const encoders = ['libx264', 'libx265', 'libvpx-vp9', 'libopus', 'libmp3lame'];

function ask(program: string, ...words: string[]): string {
  const { status, stdout, stderr, error } = spawnSync(program, words, { encoding: 'utf8' });
  if (status === 0) return stdout;
  throw new Error(
    `${program} can't be run: ${error?.message ?? (stderr.trim() || `it ended with ${status}`)}`,
  );
}

function checkFfmpeg(ffmpeg: string): void {
  const lacks = [
    ...['subtitles'].filter(name => !ask(ffmpeg, '-hide_banner', '-filters').includes(` ${name} `)),
    ...encoders.filter(name => !ask(ffmpeg, '-hide_banner', '-encoders').includes(` ${name} `)),
  ];
  if (lacks.length > 0)
    throw new Error(`This ffmpeg lacks ${lacks.join(', ')}. Put a full one in its place.`);
}

/** Programs of a package manager run only where it has put their libraries, and only on its kind of processor. */
function checkMacProgram(program: string, arch: string): void {
  const libraries = ask('otool', '-L', program).match(/^\t\S+/gm) ?? [];
  const foreign = libraries.map(line => line.trim()).find(path => !/^\/(usr\/lib|System)\//.test(path));
  if (foreign) throw new Error(`${program} needs ${foreign}, which other Macs don't have.`);
  const processors = ask('lipo', '-archs', program).trim();
  if (!processors.split(' ').includes(arch === 'x64' ? 'x86_64' : arch))
    throw new Error(`${program} is for ${processors}, not for ${arch}.`);
}

const macLauncher = `#!/bin/sh
here="$(dirname "$0")"
# Browsers mark what they download, and macOS runs no marked program.
xattr -dr com.apple.quarantine "$here" 2>/dev/null
exec "$here/node" "$here/app/dist/host/launcher.js" "$@"
`;
/** A double click inside the opened archive unpacks this file alone. */
const windowsLauncher = [
  '@echo off',
  'chcp 65001 >nul',
  'if exist "%~dp0node.exe" goto start',
  'echo 请先解压全部文件，再打开 Tavrel',
  'pause >nul',
  'exit /b 1',
  ':start',
  '"%~dp0node.exe" "%~dp0app\\dist\\host\\launcher.js" %*',
  '',
].join('\r\n');
const linuxLauncher = '#!/bin/sh\nexec node "$(dirname "$0")/app/dist/host/launcher.js" "$@"\n';

/**
 * Adds what starts the studio, and the programs that come along. Hardly anybody has them on Windows and macOS, so there
 * they must be complete; Linux brings its own.
 */
export function addPrograms(folder: string, { platform, arch, node, externals }: ProgramSources): void {
  // Given a filter, Node copies with its own code. Its faster way fails where the path isn't ASCII.
  const copy = (from: string, to: string) =>
    cpSync(from, to, { recursive: true, dereference: true, filter: () => true });
  if (existsSync(externals)) copy(externals, join(folder, 'externals'));
  if (platform !== 'win32' && platform !== 'darwin') {
    writeFileSync(join(folder, 'tavrel'), linuxLauncher, { mode: 0o755 });
    return;
  }

  const fileOf = (name: string) => (platform === 'win32' ? `${name}.exe` : name);
  const [ffmpeg = '', ytDlp = ''] = ['ffmpeg', 'yt-dlp'].map(name => {
    const path = join(folder, 'externals', fileOf(name));
    if (existsSync(path)) return path;
    throw new Error(`The release needs ${fileOf(name)}. Put it into ${externals}.`);
  });
  const ownNode = join(folder, fileOf('node'));
  copy(node, ownNode);
  if (platform === 'darwin') for (const program of [ownNode, ffmpeg]) checkMacProgram(program, arch);
  checkFfmpeg(ffmpeg);
  ask(ytDlp, '--version');
  if (platform === 'win32') writeFileSync(join(folder, 'Tavrel.cmd'), windowsLauncher);
  else writeFileSync(join(folder, 'tavrel'), macLauncher, { mode: 0o755 });
}
