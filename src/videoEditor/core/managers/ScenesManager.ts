import { editorLog } from '../../log';
import type { Bookmark, EditorProject, Scene } from '../../model/project';
import { canDeleteScene, ensureMainScene, pickActiveScene } from '../../model/scenes';
import type { MediaTime } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { editorStorage } from '../../storage/editorStorage';
import {
  MoveBookmarkCommand,
  RemoveBookmarkCommand,
  ToggleBookmarkCommand,
  UpdateBookmarkCommand,
} from '../../timeline/bookmarks/bookmarkCommands';
import { type BookmarkUpdates, findBookmarkAt } from '../../timeline/bookmarks/bookmarks';
import type { Command } from '../commands/Command';
import { CreateSceneCommand, DeleteSceneCommand, RenameSceneCommand } from '../commands/sceneCommands';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';

/** The open project's scenes and the one that is shown. Every change is written back into the project. */
export class ScenesManager extends Notifier {
  private list: Scene[] = [];
  private active: Scene | null = null;

  constructor(private readonly editor: EditorCore) {
    super();
  }

  getScenes(): Scene[] {
    return this.list;
  }

  getActiveSceneOrNull(): Scene | null {
    return this.active;
  }

  getActiveScene(): Scene {
    if (!this.active) throw new Error('没有活动场景。');
    return this.active;
  }

  setScenes({ scenes, activeSceneId = this.active?.id }: { scenes: Scene[]; activeSceneId?: string }): void {
    this.list = scenes;
    this.active = scenes.find(scene => scene.id === activeSceneId) ?? null;
    this.notify();
    this.writeToProject({ scenes: this.list, ...(this.active && { currentSceneId: this.active.id }) });
  }

  updateSceneTracks({ tracks }: { tracks: SceneTracks }): void {
    if (!this.active) return;
    const updated = { ...this.active, tracks, updatedAt: new Date() };
    this.setScenes({ scenes: this.list.map(scene => (scene.id === updated.id ? updated : scene)) });
  }

  /** No step of the history. */
  switchToScene({ sceneId }: { sceneId: string }): void {
    const scene = this.getScene(sceneId);
    this.writeToProject({ currentSceneId: sceneId });
    this.active = scene;
    this.notify();
  }

  /** Answers the new scene's id. The active scene stays. */
  createScene(input: { name: string; isMain?: boolean }): string {
    return this.executeInProject(new CreateSceneCommand(input)).getSceneId();
  }

  deleteScene({ sceneId }: { sceneId: string }): void {
    const { canDelete, reason } = canDeleteScene({ scene: this.getScene(sceneId) });
    if (!canDelete) throw new Error(reason);
    this.executeInProject(new DeleteSceneCommand(sceneId));
  }

  renameScene({ sceneId, name }: { sceneId: string; name: string }): void {
    this.executeInProject(new RenameSceneCommand({ sceneId, newName: name }));
  }

  /** Takes over the scenes of a project that is being opened. */
  initializeScenes({ scenes, currentSceneId }: { scenes: Scene[]; currentSceneId?: string }): void {
    this.list = ensureMainScene({ scenes });
    this.active = pickActiveScene({ scenes: this.list, currentSceneId }) ?? null;
    this.notify();
    if (this.list === scenes) return;
    this.writeToProject({ scenes: this.list });
    this.editor.save.markDirty({ force: true });
  }

  async loadProjectScenes({ projectId }: { projectId: string }): Promise<void> {
    try {
      const stored = await editorStorage.loadProject({ id: projectId });
      if (stored?.project.scenes.length) this.initializeScenes(stored.project);
    } catch (error) {
      editorLog.error('Failed to load project scenes:', error);
      this.clearScenes();
    }
  }

  clearScenes(): void {
    this.list = [];
    this.active = null;
    this.notify();
  }

  getBookmarkAtTime({ time }: { time: MediaTime }): Bookmark | null {
    const fps = this.editor.project.getActiveOrNull()?.settings.fps;
    return this.active && fps ? findBookmarkAt({ bookmarks: this.active.bookmarks, time, fps }) : null;
  }

  isBookmarked(input: { time: MediaTime }): boolean {
    return this.getBookmarkAtTime(input) !== null;
  }

  toggleBookmark({ time }: { time: MediaTime }): void {
    this.editor.command.execute({ command: new ToggleBookmarkCommand(time) });
  }

  removeBookmark({ time }: { time: MediaTime }): void {
    this.editor.command.execute({ command: new RemoveBookmarkCommand(time) });
  }

  updateBookmark(input: { time: MediaTime; updates: BookmarkUpdates }): void {
    this.editor.command.execute({ command: new UpdateBookmarkCommand(input) });
  }

  moveBookmark(input: { fromTime: MediaTime; toTime: MediaTime }): void {
    this.editor.command.execute({ command: new MoveBookmarkCommand(input) });
  }

  private getScene(sceneId: string): Scene {
    const scene = this.list.find(({ id }) => id === sceneId);
    if (!scene) throw new Error('Scene not found');
    return scene;
  }

  private executeInProject<Given extends Command>(command: Given): Given {
    this.editor.project.getActive();
    return this.editor.command.execute({ command });
  }

  private writeToProject(fields: Partial<EditorProject>): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    this.editor.project.setActiveProject({
      project: { ...project, ...fields, metadata: { ...project.metadata, updatedAt: new Date() } },
    });
  }
}
