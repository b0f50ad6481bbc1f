import type { DirectorAsset, DirectorCamera, DirectorDeskProject, DirectorObject } from '../records';

export interface DirectorClipboardEntry {
  object: DirectorObject;
  /** The camera, if the object is a camera's body. */
  camera?: DirectorCamera;
  /** The object's model. It is copied too, since deleting the object may remove the model from the scene. */
  asset?: DirectorAsset;
}

export interface DirectorSceneState extends DirectorDeskProject {
  clipboard: DirectorClipboardEntry[];
  /** The number of pastes since the last copy. */
  clipboardPasteCount: number;
  /** The steps to go back to, the oldest first. */
  undoStack: DirectorDeskProject[];
  undoBatchDepth: number;
  undoBatchSnapshot: DirectorDeskProject | null;
  undoBatchHasTrackedChanges: boolean;
  undoBatchHasPendingPersist: boolean;
}

/** A change of the scene. One that changes nothing answers the given scene. */
export type Recipe = (desk: DirectorDeskProject) => DirectorDeskProject;

export interface CommitOptions {
  /** Whether the change is a step that the user can undo. */
  trackUndo?: boolean;
  persist?: boolean;
  /** Stores the scene also if it hasn't changed. */
  forcePersist?: boolean;
}

/** The place where scenes are stored. */
export interface DirectorStorageAdapter {
  read(key: string): string | null;
  write(key: string, text: string): void;
}
