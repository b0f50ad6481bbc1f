import { mediaDirectoryName } from '@/common/editorStores';
import { readStoredBody } from '../bodies/storedBody';
import { canReadDatabases } from '../forceReset';
import { readProjectsList } from '../lists/projectLists';
import { projectMirror } from '../services';
import { cutFilesOf } from './editorCuts';

/**
 * The names of projects whose cuts would go with this browser's databases. As long as the databases can be listed, a
 * reset leaves those of the video editor alone.
 */
export async function listCutsAtRisk(): Promise<string[]> {
  if (await canReadDatabases()) return [];
  const directories = new Set<string>();
  for await (const name of (await navigator.storage.getDirectory()).keys()) directories.add(name);
  const names: string[] = [];
  for (const { id, name } of readProjectsList()) {
    if (!directories.has(mediaDirectoryName(id)) || (await cutFilesOf(id).list()).length === 0) continue;
    // What can't be read now may lack the cut.
    const stored = await projectMirror.readProjectMirror(id).catch(() => null);
    if (!readStoredBody(stored)?.cut) names.push(name);
  }
  return names;
}
