import { MAIN_SCENE_NAME } from './defaults';
import { buildScene, getMainScene, type Scene } from './project';

interface SceneChoice {
  scenes: readonly Scene[];
  currentSceneId?: string;
}

/** The very same list when it has one. */
export function ensureMainScene({ scenes }: { scenes: Scene[] }): Scene[] {
  return getMainScene({ scenes }) ? scenes : [buildScene({ name: MAIN_SCENE_NAME, isMain: true }), ...scenes];
}

export function pickActiveScene({ scenes, currentSceneId }: SceneChoice): Scene | undefined {
  return scenes.find(({ id }) => id === currentSceneId) ?? getMainScene({ scenes });
}

export function canDeleteScene({ scene }: { scene: Scene }): { canDelete: boolean; reason?: string } {
  return scene.isMain ? { canDelete: false, reason: '主场景不能删除' } : { canDelete: true };
}

export function pickSceneAfterDelete({
  scenes,
  deletedSceneId,
  currentSceneId,
}: SceneChoice & { deletedSceneId: string }): Scene | undefined {
  return pickActiveScene({ scenes: scenes.filter(({ id }) => id !== deletedSceneId), currentSceneId });
}

export function updateSceneInList({
  scenes,
  sceneId,
  updates,
}: {
  scenes: readonly Scene[];
  sceneId: string;
  updates: Partial<Scene>;
}): Scene[] {
  return scenes.map(scene => (scene.id === sceneId ? { ...scene, ...updates } : scene));
}
