import { create } from 'zustand';
import { useAuthState } from '@/account/authState';
import { isStranger } from '@/account/webSession';
import { settingsKeys } from '@/common/settings';
import { platformHost } from '@/platform/platformHost';
import { isListEntry, isTombstone, isTrashed } from '@/storage/projects/projectsIndex';
import type { ProjectListEntry, ProjectTombstone, TrashedProject } from '@/storage/projects/records';
import { createSettingsList } from '@/storage/settingsList';
import { currentProject, patchOpenProject } from '../open/openProject';

const stored = {
  projects: createSettingsList(settingsKeys.projectsIndex, isListEntry),
  trashed: createSettingsList(settingsKeys.trashedProjects, isTrashed),
  deleted: createSettingsList(settingsKeys.deletedProjects, isTombstone),
};

export const readProjectsList = (): ProjectListEntry[] => stored.projects.read();
export const readTrashedProjects = (): TrashedProject[] => stored.trashed.read();
export const readProjectTombstones = (): ProjectTombstone[] => stored.deleted.read();

interface ProjectLists {
  /** Newest first. */
  projects: ProjectListEntry[];
  trashed: TrashedProject[];
  /** Browser edition: whether the account's list has come. */
  reading: 'waiting' | 'read' | 'failed';
}

const readLists = (): Pick<ProjectLists, 'projects' | 'trashed'> => ({
  projects: readProjectsList(),
  trashed: readTrashedProjects(),
});

/** The user's projects and the recycle bin, as the home shows them. */
export const useProjectLists = create<ProjectLists>()(() => ({
  ...readLists(),
  reading: 'waiting',
}));

const nothing: Pick<ProjectLists, 'projects' | 'trashed'> = { projects: [], trashed: [] };

/** What whoever sits here may see of the lists. */
export function useOwnProjects(): Pick<ProjectLists, 'projects' | 'trashed'> {
  const lists = useProjectLists();
  const currentUser = useAuthState(state => state.currentUser);
  return isStranger(currentUser) ? nothing : lists;
}

/** An empty list says nothing before it was read. On the desktop it always is. */
export const useListReading = (): ProjectLists['reading'] =>
  useProjectLists(({ reading }) => (platformHost.kind === 'web' ? reading : 'read'));

/** Shows what is stored now. */
export const refreshProjectLists = (): void => useProjectLists.setState(readLists());

/** Shows what others have made of the lists, also the new name of the open project. */
export function adoptStoredLists(): void {
  refreshProjectLists();
  const open = currentProject();
  const listed = listedProject(open?.id);
  if (!listed) return;
  const { name, thumbnail, coverPinned, metaAt } = listed;
  patchOpenProject(listed.id, { name, thumbnail, coverPinned, metaAt });
}

/** Shows what other windows do with the projects. Answers how to stop. */
export function followProjectLists(): () => void {
  const keys: readonly unknown[] = [settingsKeys.projectsIndex, settingsKeys.trashedProjects];
  const follow = ({ key }: StorageEvent) => {
    if (key === null || keys.includes(key)) adoptStoredLists();
  };
  window.addEventListener('storage', follow);
  return () => window.removeEventListener('storage', follow);
}

/**
 * Stores the list without mirroring it; of two entries of one project the first counts. With `isShown` false the screens
 * hear of it with the next change.
 */
export function storeProjectsList(projects: readonly ProjectListEntry[], isShown = true): void {
  // A new one may have been found in the storage before whoever creates it lists it.
  const listed = new Set<string>();
  const once = projects.filter(({ id }) => !listed.has(id) && listed.add(id));
  stored.projects.write(once.sort((a, b) => b.lastModified - a.lastModified));
  if (isShown) refreshProjectLists();
}

export const listedProject = (projectId: string | undefined): ProjectListEntry | undefined =>
  readProjectsList().find(({ id }) => id === projectId);

export function saveTrashedProjects(trashed: TrashedProject[]): void {
  stored.trashed.write(trashed);
  refreshProjectLists();
}

export function saveProjectTombstones(tombstones: ProjectTombstone[]): void {
  stored.deleted.write(tombstones);
}
