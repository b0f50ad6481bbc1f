/** What the home and the editor do with projects. Each tells the user itself when it fails. */
export interface ProjectActions {
  /** Puts the project onto the canvas. False when it could not be opened: what was open before stays so. */
  handleOpenProject(projectId: string): Promise<boolean>;
  /**
   * Takes the project off the canvas and frees it for other windows. Its unsaved changes are gone: save before.
   */
  handleCloseProject(): void;
  /** Answers the new project's id. An empty name gives it a default one. */
  handleCreateProject(name: string): Promise<string | null>;
  handleRenameProject(projectId: string, name: string): void;
  /** `cover` is a data URL or an asset URL. Later saves don't replace it. */
  handleSetProjectCover(projectId: string, cover: string): void;
  /** Into the recycle bin. */
  handleDeleteProject(projectId: string): void;
  handleRestoreProject(projectId: string): void;
  /** For good. */
  handlePurgeProject(projectId: string): Promise<void>;
  handleEmptyRecycleBin(): Promise<void>;
  /** A project's JSON file or a project package. Answers the new project's id. */
  handleImportProjectFile(file: File): Promise<string | null>;
  /** The open project as a package, to where the user wants it. */
  handleExportProjectPackage(): Promise<void>;
}

export interface SaveOptions {
  /** Also draws the list of projects anew, not only what is stored of it. Default true. */
  updateProjectListState?: boolean;
}

/**
 * Saves the open project. Calls during a save share one further save. True when it was saved, and also for a project
 * that may not be written now; false when it was not, which the user has then read.
 */
export type SaveCurrentProject = (options?: SaveOptions) => Promise<boolean>;
