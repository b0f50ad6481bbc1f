import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { platformMedia } from '@/storage/media/platformMedia';
import { borrowProjectLock } from '../open/tabLock';
import { projectManager } from '../services';
import { listProjectsWithCutFiles } from './cutProjectStore';
import { cutFilesOf, readEditorCut } from './editorCuts';
import { isKeptWhole } from './projectCuts';

const log = createLog('freeIdleCuts');
const idleMs = 28 * 24 * 60 * 60 * 1000;

async function freeFiles(projectId: string): Promise<void> {
  const own = await readEditorCut(projectId);
  // The editor writes the time whenever it closes.
  const { updatedAt } = (own?.project.metadata ?? {}) as { updatedAt?: string };
  if (!own || !(Date.now() - Date.parse(updatedAt ?? '') > idleMs)) return;
  const cut = (await projectManager.readLocalCopy(projectId))?.cut;
  if (!cut || !(await isKeptWhole(own, cut))) return;

  const files = cutFilesOf(projectId);
  for (const { id } of own.media) {
    const file = await files.get(id);
    // The project only names its files: a disk may be unplugged, or somebody has tidied it up.
    const stored = await platformMedia().statAssetFile?.(cut.media[id] ?? '');
    if (file && !(stored?.success && stored.size === file.size)) return;
  }
  await files.clear();
}

/**
 * The editor has its own copies of a cut's media. Those of cuts that weren't opened for weeks go, where the project's
 * files are the same: `prepareCut` brings them back from there.
 */
export async function freeIdleCuts(): Promise<void> {
  if (!platformHost.capabilities.localFiles) return;
  for (const { id } of await listProjectsWithCutFiles())
    await borrowProjectLock(id, () => freeFiles(id)).catch(error =>
      log.warn('剪辑素材的副本没有清理', id, error),
    );
}
