import type { Bookmark, EditorProject, Scene } from '../../model/project';
import type { MediaTime } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import {
  MoveBookmarkCommand,
  RemoveBookmarkCommand,
  ToggleBookmarkCommand,
  UpdateBookmarkCommand,
} from '../../timeline/bookmarks/bookmarkCommands';
import { type BookmarkUpdates, findBookmarkAt } from '../../timeline/bookmarks/bookmarks';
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
    this.writeToProject({ scenes: this.list });
  }

  updateSceneTracks({ tracks }: { tracks: SceneTracks }): void {
    if (!this.active) return;
    const updated = { ...this.active, tracks, updatedAt: new Date() };
    this.setScenes({ scenes: this.list.map(scene => (scene.id === updated.id ? updated : scene)) });
  }

  /** No step of the history. */
  switchToScene({ sceneId }: { sceneId: string }): void {
    const scene = this.list.find(({ id }) => id === sceneId);
    if (!scene) throw new Error('Scene not found');
    this.writeToProject({ currentSceneId: sceneId });
    this.active = scene;
    this.notify();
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

  private writeToProject(fields: Partial<EditorProject>): void {
    const project = this.editor.project.getActiveOrNull();
    if (!project) return;
    this.editor.project.setActiveProject({
      project: { ...project, ...fields, metadata: { ...project.metadata, updatedAt: new Date() } },
    });
  }
}
