import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { together } from '@/common/together';
import { saveNodeMediaLocally } from '@/generation/services';
import { getPageInstallId } from '@/platform/installId';
import { platformHost } from '@/platform/platformHost';
import { useProjectSync } from '@/projects/cloudSync';
import { currentProject, useOpenProject } from '@/projects/open/openProject';
import { projectActions, projectMirror, saveCurrentProject } from '@/projects/services';
import { projectSyncMarks as marks } from '@/storage/projects/syncMarks';
import { saveChanges } from '../../leaving/saveBeforeLeaving';
import { startPolling } from '../../sync/polling';
import { autosave } from '../services';
import { startRemoteMediaSync } from './remoteMediaSync';
import { createRemoteProjectWatch, type RemoteWatchOptions } from './remoteProjectWatch';

/** Whether another computer that shares the storage folder has saved the project there. */
async function isNewerInFolder(projectId: string): Promise<boolean> {
  const { project, savedBy } = useOpenProject.getState();
  // Whatever this one has saved is no news, also what was stored anew as the project opened.
  const known = { ...savedBy, [getPageInstallId()]: Number.POSITIVE_INFINITY };
  const shown = { timestamp: project?.lastModified, savedBy: known };
  return Boolean(await projectMirror.readUnknownVersion(projectId, shown));
}

async function compareWithCloud(projectId: string): ReturnType<RemoteWatchOptions['compare']> {
  if (platformHost.kind !== 'web') {
    // A disk that is away says nothing of the cloud.
    if (await isNewerInFolder(projectId).catch(() => false)) return { state: 'newer' };
    return { state: (await useProjectSync.getState().sync?.checkRemote(projectId)) ?? 'skip' };
  }
  const { readWebProjectRevs } = await import('@/platform/web/projects/revisions');
  const revs = await readWebProjectRevs(projectId);
  if (!revs) return { state: 'skip' };
  return { state: revs.cloudRev > revs.localRev ? 'newer' : 'same', rev: revs.cloudRev };
}

const startBrowserServices = (projectId: string) => [
  // The save is refused again, and that asks the user.
  marks.resolveConflict.onRequest(id => {
    if (id !== projectId) return;
    marks.clearProjectSyncDeferred(id);
    void saveCurrentProject();
  }),
];

/** Keeps the open project in touch with its cloud copy. Answers how to stop. */
export function startCloudServices(projectId: string): () => void {
  const isWeb = platformHost.kind === 'web';
  const { check, loadLatest } = createRemoteProjectWatch({
    projectId,
    isCurrent: () => currentProject()?.id === projectId,
    compare: () => compareWithCloud(projectId),
    savesBeforeMarking: isWeb,
    hasUnsavedChanges: () => autosave.hasUnsavedChanges(projectId),
    saveChanges,
    reopen: () => projectActions.handleOpenProject(projectId),
    marks,
  });
  return together(
    startRemoteMediaSync({
      nodes: () => openDocument.nodes,
      isReadonly: peekCanvasReadonly,
      save: (nodeId, data) => saveNodeMediaLocally(nodeId, data, { silent: true }),
    }),
    startPolling({ everyMs: 60_000, check }),
    marks.loadLatest.onRequest(loadLatest),
    () => marks.clearProjectRemoteNewer(projectId),
    ...(isWeb ? startBrowserServices(projectId) : []),
  );
}
