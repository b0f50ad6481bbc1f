import { readFileSync } from 'node:fs';
import { homedir, hostname } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { userDataFolder } from './openHost.mjs';
import type { HostPaths } from './services';

/** The resources of an installed build, as its launcher names them; nothing when the studio runs from its source. */
export const resourcesPath = process.env.TAVREL_RESOURCES;
export const isPackaged = resourcesPath !== undefined;

/** Serves the pages while someone works on them (`npm run dev`). */
export const developmentServer = process.env.TAVREL_DEV_SERVER;

/** The host is built into dist/host. */
export const installFolder = resolve(fileURLToPath(new URL('../..', import.meta.url)));

/** A folder that Linux users may have moved or that has a name in their language. */
function userFolder(key: string, usual: string): string {
  try {
    const list = readFileSync(join(homedir(), '.config', 'user-dirs.dirs'), 'utf8');
    const path = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(list)?.[1];
    if (path) return path.replace('$HOME', homedir());
  } catch {
    // Other systems, and machines without a desktop, have no such list.
  }
  return join(homedir(), usual);
}

export function findHostPaths(): HostPaths {
  const userData = userDataFolder();
  return {
    userData,
    browserProfile: join(userData, 'browser'),
    documents: userFolder('DOCUMENTS', 'Documents'),
    downloads: userFolder('DOWNLOAD', 'Downloads'),
    // The folder above may be on a network, and each machine empties its own.
    jobs: join(userData, 'jobs', hostname()),
    install: installFolder,
    pages: join(installFolder, 'dist', 'pages'),
  };
}
