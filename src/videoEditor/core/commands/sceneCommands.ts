import { editorLog } from '../../log';
import { buildScene, type Scene } from '../../model/project';
import { canDeleteScene, pickActiveScene, pickSceneAfterDelete, updateSceneInList } from '../../model/scenes';
import { Command } from './Command';

interface SceneList {
  scenes: Scene[];
  currentSceneId?: string;
}

/** A command that is a function from the list of scenes to a new one. */
abstract class SceneListCommand<Input> extends Command<Input> {
  private change?: { before: SceneList; after: SceneList };

  /** Runs once, never on redo. Answers nothing when there is nothing to do. */
  protected abstract edit(list: SceneList): SceneList | undefined;

  execute(): void {
    const { scenes } = this.editor;
    const before = { scenes: scenes.getScenes(), currentSceneId: scenes.getActiveSceneOrNull()?.id };
    const after = this.edit(before);
    this.change = after ? { before, after } : undefined;
    this.redo();
  }

  undo(): void {
    if (this.change) this.write(this.change.before);
  }

  override redo(): void {
    if (this.change) this.write(this.change.after);
  }

  private write(list: SceneList): void {
    this.editor.scenes.setScenes({ scenes: list.scenes, activeSceneId: pickActiveScene(list)?.id });
  }
}

export class CreateSceneCommand extends SceneListCommand<{ name: string; isMain?: boolean }> {
  private sceneId = '';

  getSceneId(): string {
    return this.sceneId;
  }

  protected edit(list: SceneList): SceneList {
    const scene = buildScene({ name: this.input.name, isMain: this.input.isMain ?? false });
    this.sceneId = scene.id;
    return { ...list, scenes: [...list.scenes, scene] };
  }
}

export class DeleteSceneCommand extends SceneListCommand<string> {
  protected edit(list: SceneList) {
    const scene = list.scenes.find(({ id }) => id === this.input);
    if (!scene) return void editorLog.error('Scene not found:', this.input);
    const { canDelete, reason } = canDeleteScene({ scene });
    if (!canDelete) return void editorLog.error('Cannot delete scene:', reason);
    return {
      scenes: list.scenes.filter(other => other !== scene),
      currentSceneId: pickSceneAfterDelete({ ...list, deletedSceneId: scene.id })?.id,
    };
  }
}

export class RenameSceneCommand extends SceneListCommand<{ sceneId: string; newName: string }> {
  protected edit(list: SceneList) {
    const { sceneId, newName } = this.input;
    if (!list.scenes.some(({ id }) => id === sceneId))
      return void editorLog.error('Scene not found:', sceneId);
    const updates = { name: newName, updatedAt: new Date() };
    return { ...list, scenes: updateSceneInList({ ...list, sceneId, updates }) };
  }
}
