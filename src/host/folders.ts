import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { HostPaths } from './services';

type Environment = Record<string, string | undefined>;

/** The resources of an installed build, as its launcher names them; nothing when the studio runs from its source. */
export const resourcesPath = process.env.TAVREL_RESOURCES;
export const isPackaged = resourcesPath !== undefined;

/** Serves the pages while someone works on them (`npm run dev`). */
export const developmentServer = process.env.TAVREL_DEV_SERVER;

/** The host is built into dist/host. */
export const installFolder = resolve(fileURLToPath(new URL('../..', import.meta.url)));

/** Where the system keeps what applications store for a user. */
function applicationData(environment: Environment): string {
  if (process.platform === 'win32') return environment.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return environment.XDG_CONFIG_HOME || join(homedir(), '.config');
}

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

/** Work from the source tree keeps its data apart from that of the installed application. */
export function userDataFolder(environment: Environment = process.env): string {
  const name = environment.TAVREL_RESOURCES !== undefined ? 'Tavrel' : 'Tavrel Development';
  return environment.TAVREL_USER_DATA ?? join(applicationData(environment), name);
}

export function findHostPaths(): HostPaths {
  const userData = userDataFolder();
  return {
    userData,
    browserProfile: join(userData, 'browser'),
    documents: userFolder('DOCUMENTS', 'Documents'),
    downloads: userFolder('DOWNLOAD', 'Downloads'),
    jobs: join(userData, 'jobs'),
    install: installFolder,
    pages: join(installFolder, 'dist', 'pages'),
  };
}
