import { homedir } from 'node:os';
import { join } from 'node:path';
import type { HostPaths } from '../services';
import { runPowerShell } from '../shell/desktop/run';
import { isICloudSyncedPath } from './collection/sharedRoot';

/** Windows users may have moved them to another disk. Films would soon fill what OneDrive offers. */
async function windowsDocuments(usual: string): Promise<string> {
  const path = await runPowerShell("[Environment]::GetFolderPath('MyDocuments')").catch(() => undefined);
  return path && !/[\\/]OneDrive/i.test(path) ? path : usual;
}

/** Where the media of a new user may lie, the best place first. */
export async function firstStorageFolders(
  { documents: usual, userData }: Pick<HostPaths, 'documents' | 'userData'>,
  platform = process.platform,
  home = homedir(),
): Promise<string[]> {
  const documents = platform === 'win32' ? await windowsDocuments(usual) : usual;
  const folders = [
    join(documents, 'Tavrel'),
    // The studio itself may have been unpacked there, or straight into the documents.
    join(documents, 'Tavrel 作品'),
    ...(platform === 'darwin' ? [join(home, 'Movies', 'Tavrel')] : []),
    join(userData, 'storage'),
  ];
  return folders.filter(folder => !isICloudSyncedPath(folder, platform, home));
}
