import { create } from 'zustand';
import type { ProjectListEntry, TrashedProject } from '@/storage/projects/records';

export interface ProjectLists {
  /** Newest first. */
  projects: ProjectListEntry[];
  trashed: TrashedProject[];
}

/** The user's projects and the recycle bin, as the home shows them. Only the actions of this room change them. */
export const useProjectLists = create<ProjectLists>()(() => ({ projects: [], trashed: [] }));
