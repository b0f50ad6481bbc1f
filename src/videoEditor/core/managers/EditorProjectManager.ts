import { errorMessage } from '@/common/errors';
import { editorLog } from '../../log';
import { EDITOR_DEFAULTS } from '../../model/defaults';
import type { ExportOptions, ExportResult, ExportState } from '../../model/exports';
import { type FrameRate, frameRateFromNumber, frameRateToNumber } from '../../model/frames';
import { highestVideoFps, type MediaAssetDraft } from '../../model/media';
import {
  buildProject,
  computeProjectDuration,
  type EditorProject,
  type ProjectMetadata,
  type ProjectSettings,
  type TimelineViewState,
} from '../../model/project';
import { editorStorage } from '../../storage/editorStorage';
import { projectMigrations } from '../../storage/migrations/projectMigrations';
import { type MigrationState, NOT_MIGRATING } from '../../storage/migrations/records';
import { runProjectMigrations } from '../../storage/migrations/runProjectMigrations';
import { toast } from '../../ui/toast';
import { UpdateProjectSettingsCommand } from '../commands/UpdateProjectSettingsCommand';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';
import { storeProjectCopies } from '../project/duplicateProjects';
import { loadProjectFonts } from '../project/loadProjectFonts';
import { filterAndSortProjects, type ProjectQuery, withProjectEntry } from '../project/projectList';

const NOT_EXPORTING: ExportState = { isExporting: false, progress: 0, result: null };

function touched(project: EditorProject, metadata: Partial<ProjectMetadata>): EditorProject {
  return { ...project, metadata: { ...project.metadata, ...metadata, updatedAt: new Date() } };
}

/** The open project, and all about it that is neither a scene nor a media asset. */
export class EditorProjectManager extends Notifier {
  private active: EditorProject | null = null;
  private savedProjects: ProjectMetadata[] = [];
  private isLoading = true;
  private isInitialized = false;
  private readonly invalidProjectIds = new Set<string>();
  private migrationRun?: Promise<unknown>;
  private migrationState = NOT_MIGRATING;
  private exportState = NOT_EXPORTING;
  private exportRun: AbortController | null = null;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getActiveOrNull(): EditorProject | null {
    return this.active;
  }

  getActive(): EditorProject {
    if (!this.active) throw new Error('No active project');
    return this.active;
  }

  setActiveProject({ project }: { project: EditorProject }): void {
    this.active = project;
    this.notify();
  }

  getIsLoading(): boolean {
    return this.isLoading;
  }

  /** When it can't be stored, the project is open in memory all the same. */
  async createNewProject(input: { name: string; id?: string }): Promise<string> {
    const project = buildProject(input);
    await this.whileLoading(() => {
      this.closeProject();
      this.setActiveProject({ project });
      this.editor.scenes.initializeScenes(project);
    });
    try {
      await this.store(project);
    } catch (error) {
      toast.error('保存新项目失败');
      throw error;
    }
    return project.metadata.id;
  }

  loadProject({ id }: { id: string }): Promise<void> {
    return this.whileLoading(async () => {
      try {
        await this.ensureStorageMigrations();
        this.closeProject();
        const { project, isDamaged } = (await editorStorage.loadProject({ id })) ?? {};
        if (!project) throw new Error(`未找到 ID 为 ${id} 的项目`);
        this.setActiveProject({ project });
        this.editor.scenes.initializeScenes(project);
        await this.editor.media.loadProjectMedia({ projectId: id });
        await loadProjectFonts(project);
        if (isDamaged) toast.warning('剪辑里有损坏的片段，已略去', { description: '其余内容可以照常编辑。' });
      } catch (error) {
        editorLog.error('Failed to load project:', error);
        // A half-open project must never be saved over its stored record.
        this.closeProject();
        throw error;
      }
    });
  }

  /** Fails when it can't be stored. `SaveManager` keeps two saves from overlapping: call its `flush`. */
  async saveCurrentProject(): Promise<void> {
    const before = this.active;
    const scenes = this.editor.scenes.getScenes();
    // An open project has at least its main scene: none means that they couldn't be read.
    if (!before || scenes.length === 0) return;
    const project = touched({ ...before, scenes }, { duration: computeProjectDuration({ scenes }) });
    try {
      await this.store(project);
    } catch (error) {
      editorLog.error('Failed to save project:', error);
      throw error;
    }
    if (this.active === before) this.setActiveProject({ project });
  }

  closeProject(): void {
    const { command, media, scenes } = this.editor;
    this.active = null;
    this.notify();
    command.clear();
    media.clearAllAssets();
    scenes.clearScenes();
  }

  /** Tells the user of a failure, and not its caller. */
  async renameProject({ id, name }: { id: string; name: string }): Promise<void> {
    try {
      if (this.active?.metadata.id === id) {
        // The open project's stored record, read and written back, could overwrite a save that came between.
        this.setActiveProject({ project: touched(this.active, { name }) });
        return await this.editor.save.flush();
      }
      const stored = await editorStorage.loadProject({ id });
      if (stored) await this.store(touched(stored.project, { name }));
      else toast.error('未找到项目', { description: '请重试' });
    } catch (error) {
      editorLog.error('Failed to rename project:', error);
      toast.error('重命名项目失败', { description: errorMessage(error, '请重试') });
    }
  }

  updateSettings({
    settings,
    pushHistory = true,
  }: {
    settings: Partial<ProjectSettings>;
    pushHistory?: boolean;
  }): void {
    if (!this.active) return;
    const command = new UpdateProjectSettingsCommand(settings);
    if (pushHistory) this.editor.command.execute({ command });
    else command.execute();
  }

  /** Raises the frame rate to that of the fastest video, outside the history. Answers the rate if it was raised. */
  ratchetFpsForImportedMedia({
    importedAssets,
  }: {
    importedAssets: readonly MediaAssetDraft[];
  }): FrameRate | null {
    const highest = highestVideoFps(importedAssets);
    if (!this.active || highest <= frameRateToNumber(this.active.settings.fps)) return null;
    const fps = frameRateFromNumber(highest);
    this.updateSettings({ settings: { fps }, pushHistory: false });
    return fps;
  }

  getTimelineViewState(): TimelineViewState {
    return this.active?.timelineViewState ?? EDITOR_DEFAULTS.timeline.viewState;
  }

  setTimelineViewState({ viewState }: { viewState: TimelineViewState | null }): void {
    if (!this.active) return;
    this.setActiveProject({ project: { ...this.active, timelineViewState: viewState ?? undefined } });
    this.editor.save.markDirty();
  }

  getMigrationState(): MigrationState {
    return this.migrationState;
  }

  /** Migrates once in the page's life. Every caller gets the outcome of that run. */
  async ensureStorageMigrations(): Promise<void> {
    const onProgress = (state: MigrationState) => {
      this.migrationState = state;
      this.notify();
    };
    this.migrationRun ??= runProjectMigrations({ migrations: projectMigrations, onProgress }).catch(error => {
      onProgress(NOT_MIGRATING);
      editorLog.error('Failed to run migrations:', error);
      throw error;
    });
    await this.migrationRun;
  }

  // The export.

  getExportState(): ExportState {
    return this.exportState;
  }

  /** Each run has a cancel of its own: one that is still winding down isn't revived by the next, nor shown. */
  async export({ options }: { options: ExportOptions }): Promise<ExportResult> {
    const run = new AbortController();
    this.exportRun = run;
    const show = (change: Partial<ExportState>) => {
      if (this.exportRun !== run) return;
      this.exportState = { ...this.exportState, ...change };
      this.notify();
    };
    show({ ...NOT_EXPORTING, isExporting: true });
    const result = await this.editor.renderer.exportProject({
      options,
      onProgress: show,
      onCancel: () => run.signal.aborted,
    });
    show({ isExporting: false, result });
    return result;
  }

  cancelExport(): void {
    this.exportRun?.abort();
  }

  clearExportState(): void {
    this.exportState = NOT_EXPORTING;
    this.notify();
  }

  // The list of stored projects.

  getSavedProjects(): ProjectMetadata[] {
    return this.savedProjects;
  }

  getFilteredAndSortedProjects(query: ProjectQuery): ProjectMetadata[] {
    return filterAndSortProjects(this.savedProjects, query);
  }

  getIsInitialized(): boolean {
    return this.isInitialized;
  }

  async loadAllProjects(): Promise<void> {
    if (!this.isInitialized) this.setLoading(true);
    try {
      await this.ensureStorageMigrations();
      this.savedProjects = await editorStorage.loadAllProjectsMetadata();
    } catch (error) {
      editorLog.error('Failed to load projects:', error);
    }
    this.isInitialized = true;
    this.setLoading(false);
    this.editor.save.resume();
  }

  /** Answers the ids of the copies. */
  async duplicateProjects({ ids }: { ids: readonly string[] }): Promise<string[]> {
    try {
      const copies = await storeProjectCopies([...new Set(ids)], this.savedProjects);
      for (const copy of copies) this.listProject(copy);
      return copies.map(({ id }) => id);
    } catch (error) {
      editorLog.error('Failed to duplicate projects:', error);
      toast.error('复制项目失败', { description: errorMessage(error, '请重试') });
      throw error;
    }
  }

  async deleteProjects({ ids }: { ids: readonly string[] }): Promise<void> {
    if (ids.length === 0) return;
    try {
      await Promise.all(
        [...new Set(ids)].flatMap(id => [
          editorStorage.deleteProjectMedia({ projectId: id }),
          editorStorage.deleteProject({ id }),
        ]),
      );
    } catch (error) {
      return editorLog.error('Failed to delete projects:', error);
    }
    this.savedProjects = this.savedProjects.filter(({ id }) => !ids.includes(id));
    if (this.active && ids.includes(this.active.metadata.id)) this.closeProject();
    else this.notify();
  }

  isInvalidProjectId({ id }: { id: string }): boolean {
    return this.invalidProjectIds.has(id);
  }

  markProjectIdAsInvalid({ id }: { id: string }): void {
    this.invalidProjectIds.add(id);
    this.notify();
  }

  clearInvalidProjectIds(): void {
    this.invalidProjectIds.clear();
    this.notify();
  }

  private async whileLoading(load: () => void | Promise<void>): Promise<void> {
    this.editor.save.pause();
    this.setLoading(true);
    try {
      await load();
    } finally {
      this.setLoading(false);
      this.editor.save.resume();
    }
  }

  private setLoading(isLoading: boolean): void {
    this.isLoading = isLoading;
    this.notify();
  }

  private async store(project: EditorProject): Promise<void> {
    await editorStorage.saveProject({ project });
    this.listProject(project.metadata);
  }

  private listProject(entry: ProjectMetadata): void {
    this.savedProjects = withProjectEntry(this.savedProjects, entry);
    this.notify();
  }
}
