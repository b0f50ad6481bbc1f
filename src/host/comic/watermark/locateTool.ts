/*
 * Finds the watermark program on this machine. Up to three `externals` folders are looked through
 * in order of preference, then the PATH; undefined means that there is none. The places are
 * parameters, and `getWatermarkToolPath` fills in those of the running host.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { installFolder, isPackaged, resourcesPath } from '../../folders';
import { findOnPath } from '../../systemPrograms.mjs';

const program = 'GeminiWatermarkTool';

export interface ToolPlaces {
  platform: NodeJS.Platform;
  isPackaged: boolean;
  resourcesPath: string | undefined;
  appPath: string;
  userDataPath: string;
}

/** The program that came with the installation, else the user's own copy: in the user-data folder or on the PATH. */
export function locateWatermarkTool(places: ToolPlaces): string | undefined {
  const file = places.platform === 'win32' ? `${program}.exe` : program;
  // Where a place doesn't apply, `&&` leaves undefined or false, which the filter takes out before
  // `join` would throw on it.
  const folders = [
    places.resourcesPath && join(places.resourcesPath, 'externals'),
    !places.isPackaged && join(places.appPath, 'build', 'externals'),
    join(places.userDataPath, 'externals'),
  ].filter(folder => typeof folder === 'string');
  const found = folders.map(folder => join(folder, file)).find(path => existsSync(path));
  return found ?? findOnPath(program);
}

export const getWatermarkToolPath = (userDataPath: string): string | undefined =>
  locateWatermarkTool({
    platform: process.platform,
    isPackaged,
    resourcesPath,
    appPath: installFolder,
    userDataPath,
  });
