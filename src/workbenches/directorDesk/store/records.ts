import type { DirectorAsset, DirectorCamera, DirectorDeskProject, DirectorObject } from '../records';

export interface DirectorClipboardEntry {
  object: DirectorObject;
  /** Of a camera object. */
  camera?: DirectorCamera;
  /** The model that it shows. Deleting the object may take that out of the scene. */
  asset?: DirectorAsset;
}

export interface DirectorSceneState extends DirectorDeskProject {
  clipboard: DirectorClipboardEntry[];
  /** Since the last copy. */
  clipboardPasteCount: number;
  /** Oldest first. */
  undoStack: DirectorDeskProject[];
  undoBatchDepth: number;
  undoBatchSnapshot: DirectorDeskProject | null;
  undoBatchHasTrackedChanges: boolean;
  undoBatchHasPendingPersist: boolean;
}

/** What a change makes of the scene. One that changes nothing answers the scene it was given. */
export type Recipe = (desk: DirectorDeskProject) => DirectorDeskProject;

export interface CommitOptions {
  /** It is a step that the user can undo. */
  trackUndo?: boolean;
  persist?: boolean;
  /** It is stored although it changes nothing that could be undone. */
  forcePersist?: boolean;
}

/** Where the scene is kept. */
export interface DirectorStorageAdapter {
  read(key: string): string | null;
  write(key: string, text: string): void;
}
