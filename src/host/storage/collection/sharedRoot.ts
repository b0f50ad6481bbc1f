import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { homedir, hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { isRecord } from '@/common/isRecord';
import { comparablePath, isInsideFolder } from '../paths';
import { writeTextFile } from '../textFiles';
import { readJson, whenMissing } from './files';

/** Other installations that use a storage root hold references that can't be seen from here. */

const registryOf = (root: string) => join(root, '.installs');
const profileNames = ['Tavrel', 'Tavrel Development'];
/** An installation that stayed away for so long is taken for gone. */
export const forgottenAfterMs = 180 * 86_400_000;

export function isICloudSyncedPath(path: string, platform = process.platform, home = homedir()): boolean {
  const drive = join(home, 'Library', 'Mobile Documents', 'com~apple~CloudDocs');
  const isSynced = (name: string) => isInsideFolder(join(home, name), path) && existsSync(join(drive, name));
  return platform === 'darwin' && ['Documents', 'Desktop'].some(isSynced);
}

export function writeInstallRecord(
  root: string,
  installId: string,
  appVersion: string,
  lastSeen: number,
): Promise<unknown> {
  const record = { installId, edition: 'desktop', hostname: hostname(), appVersion, lastSeen };
  return writeTextFile(join(registryOf(root), `${installId}.json`), JSON.stringify(record));
}

/** A record that can't be read may be that of somebody who uses the folder. */
export const ignoreDamaged = (error: unknown) =>
  error instanceof SyntaxError ? undefined : whenMissing(error);

/** Each with its computer's name, as far as that is known. */
export async function listOtherInstalls(
  root: string,
  ownId: string,
  now: number,
): Promise<{ computer: string; record: string }[]> {
  const others: { computer: string; record: string }[] = [];
  for (const name of (await readdir(registryOf(root)).catch(whenMissing)) ?? []) {
    const notDownloaded = /^\.(.+)\.json\.icloud$/i.exec(name)?.[1];
    const record = name.endsWith('.json')
      ? await readJson(join(registryOf(root), name)).catch(ignoreDamaged)
      : { installId: notDownloaded };
    if (!isRecord(record) || !record.installId || record.installId === ownId) continue;
    if (!(now - Number(record.lastSeen) > forgottenAfterMs))
      others.push({
        computer: String(record.hostname || '另一台电脑'),
        record: join(registryOf(root), name),
      });
  }
  return others;
}

/** Other builds of the studio on this computer. */
export async function findProfilesSharingRoot(
  root: string,
  { userData, documents }: { userData: string; documents: string },
): Promise<string[]> {
  const sharing: string[] = [];
  for (const name of profileNames) {
    const folder = join(dirname(userData), name);
    if (comparablePath(folder) === comparablePath(userData) || !existsSync(folder)) continue;
    const config = await readJson(join(folder, 'storage-config.json')).catch(() => undefined);
    const theirs = String((isRecord(config) && config.rootPath) || join(documents, 'Tavrel'));
    if (comparablePath(theirs) === comparablePath(root)) sharing.push(name);
  }
  return sharing;
}
