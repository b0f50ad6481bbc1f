import { showsOtherAccount } from '@/account/webSession';
import { createSingleFlight } from '@/common/async';
import { createLog } from '@/common/log';
import { readAccountId } from '@/platform/identity';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { unsyncedProjectIds } from '@/storage/projects/unsyncedMarks';
import { isConflict } from '../bodies/projectMirror';
import { readProjectsList } from '../lists/projectLists';
import { neighbours } from '../neighbours';
import { currentProject, useOpenProject } from '../open/openProject';
import { borrowProjectLock } from '../open/tabLock';
import { projectManager } from '../services';

const log = createLog('saveCurrentProject');
const everyMs = 60_000;

/** Projects in conflict, which wait for their next opening to ask the user. */
const conflicting = new Set<string>();

const isInConflict = (projectId: string) =>
  conflicting.has(projectId) || projectSyncMarks.isProjectSyncDeferred(projectId);

/** The names of projects with changes that only the user's decision brings into the cloud. */
export function namesInConflict(): string[] {
  const unsynced = unsyncedProjectIds();
  return readProjectsList()
    .filter(({ id }) => unsynced.includes(id) && isInConflict(id))
    .map(({ name }) => name);
}

async function upload(projectId: string) {
  const record = await projectManager.readLocalCopy(projectId);
  if (!record || !readAccountId() || showsOtherAccount()) return;
  await neighbours.adoptLocalRevision(projectId);
  await projectManager.pushProjectToCloud(projectId, record);
}

async function uploadAll() {
  for (const { id } of readProjectsList()) {
    const isWaiting = unsyncedProjectIds().includes(id) && !isInConflict(id);
    // The open one is pushed with its saves.
    if (!isWaiting || currentProject()?.id === id) continue;
    await borrowProjectLock(id, () => upload(id)).catch(error => {
      if (isConflict(error)) conflicting.add(id);
      log.warn('补传失败', id, error);
    });
  }
}

const uploading = createSingleFlight<'all', void>();

/** Browser edition: changes that were saved while the cloud was out of reach follow, also while the home shows. */
export const uploadWaitingProjects = (): Promise<void> => uploading.run('all', uploadAll);

/** Answers how to stop. */
export function startUploadingWaiting(): () => void {
  const look = () => void (unsyncedProjectIds().length > 0 && uploadWaitingProjects());
  const timer = setInterval(look, everyMs);
  window.addEventListener('online', look);
  const stopWatching = useOpenProject.subscribe(({ project }) => {
    if (project) conflicting.delete(project.id);
  });
  return () => {
    stopWatching();
    clearInterval(timer);
    window.removeEventListener('online', look);
  };
}
