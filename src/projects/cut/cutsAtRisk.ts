import { readStoredBody } from '../bodies/storedBody';
import { canReadDatabases } from '../forceReset';
import { projectMirror } from '../services';
import { listProjectsWithCutFiles } from './cutProjectStore';

/**
 * The names of projects whose cuts would go with this browser's databases. As long as the databases can be listed, a
 * reset leaves those of the video editor alone.
 */
export async function listCutsAtRisk(): Promise<string[]> {
  if (await canReadDatabases()) return [];
  const names: string[] = [];
  for (const { id, name } of await listProjectsWithCutFiles()) {
    // A project that can't be read now may lack the cut.
    const stored = await projectMirror.readProjectMirror(id).catch(() => null);
    if (!readStoredBody(stored)?.cut) names.push(name);
  }
  return names;
}
