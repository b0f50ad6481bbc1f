import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installFolder, resourcesPath } from './folders';
import { findOnPath } from './systemPrograms.mjs';

const fileOf = (name: string) => (process.platform === 'win32' ? `${name}.exe` : name);

/** Where a program lies that came with the installation. */
const external = (name: string) => resourcesPath && join(resourcesPath, 'externals', fileOf(name));

const firstExisting = (...paths: (string | undefined)[]) => paths.find(path => path && existsSync(path));

/** While the studio is being worked on, its programs lie where a release takes them from, or on the PATH. */
const find = (name: string) =>
  firstExisting(external(name), join(installFolder, 'build', 'externals', fileOf(name))) ?? findOnPath(name);

export function getFfmpegPath(): string {
  const path = find('ffmpeg');
  if (path) return path;
  throw new Error(`FFmpeg binary not found for ${process.platform}-${process.arch}`);
}

export const getYtDlpPath = (): string | undefined => find('yt-dlp');
