import type { ProjectListEntry, ProjectTombstone } from '@/storage/projects/records';
import type { ProjectContent, StudioProject } from './records';
import type { PersistedMedia } from './saving/embeddedMedia';

export interface LocalSave {
  /** How many embedded media have become files. */
  migratedMediaCount: number;
  /** The data URLs that gave way to files. */
  mediaWriteback: ReadonlyMap<string, PersistedMedia>;
  /** What was written. */
  projectData: StudioProject;
}

export interface LoadOptions {
  /** Browser edition: later saves of this page are based on the revision that is read. */
  adoptRev?: boolean;
  /** False for a page that doesn't hold the project's lock: then nothing is written, not even what loading mends. */
  writable?: boolean;
}

/** Where project bodies are kept: the page's database, and from there a file each or the account's cloud. */
export interface ProjectManager {
  saveProjectLocal(projectId: string, content: ProjectContent): Promise<LocalSave>;
  /** Browser edition; does nothing on the desktop. */
  pushProjectToCloud(
    projectId: string,
    record: StudioProject,
    options?: { writable?: boolean },
  ): Promise<void>;
  /** Both of the above. */
  saveProject(
    projectId: string,
    content: ProjectContent,
    options?: { writable?: boolean },
  ): Promise<Omit<LocalSave, 'projectData'>>;
  /** From the first place that has a readable copy; null when none has. */
  loadProject(projectId: string, options?: LoadOptions): Promise<StudioProject | null>;
  deleteProject(projectId: string): Promise<void>;
  /** The project as one JSON text. */
  exportProject(projectId: string): Promise<string>;
  /** An entry for every project that is stored anywhere, without those in the recycle bin. */
  listAllProjectMetas(): Promise<ProjectListEntry[]>;
  listAllProjectIds(): Promise<string[]>;
  /** What the storage root says of the projects. */
  loadDiskAuthority(): Promise<{
    metas: ProjectListEntry[];
    tombstones: ProjectTombstone[];
    trashedIds: string[];
  }>;
}
