import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installFolder, resourcesPath } from './folders';
import { findOnPath } from './systemPrograms.mjs';

const fileOf = (name: string) => (process.platform === 'win32' ? `${name}.exe` : name);

/** What came with the installation. */
const external = (name: string) => resourcesPath && join(resourcesPath, 'externals', fileOf(name));

const firstExisting = (...paths: (string | undefined)[]) => paths.find(path => path && existsSync(path));

export function getFfmpegPath(): string {
  const path = firstExisting(external('ffmpeg')) ?? findOnPath('ffmpeg');
  if (path) return path;
  throw new Error(`FFmpeg binary not found for ${process.platform}-${process.arch}`);
}

/** The editions for Windows and macOS bring it along. */
export function getYtDlpPath(): string | undefined {
  if (!['win32', 'darwin'].includes(process.platform)) return findOnPath('yt-dlp');
  return firstExisting(external('yt-dlp'), join(installFolder, 'build', 'externals', fileOf('yt-dlp')));
}
