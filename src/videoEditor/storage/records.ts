import type { HostSound } from '@/common/cutBridge/methods';
import type { MediaAsset } from '../model/media';
import type { EditorProject, ProjectMetadata, Scene } from '../model/project';
import type { MediaTime } from '../model/time';

/** Dates are stored as ISO texts. */
type Stored<Dated> = Omit<Dated, 'createdAt' | 'updatedAt'> & { createdAt: string; updatedAt: string };

export type StoredScene = Stored<Scene>;

export interface StoredEditorProject
  extends Pick<EditorProject, 'settings' | 'version' | 'timelineViewState'> {
  metadata: Stored<Omit<ProjectMetadata, 'duration'>> & { duration?: MediaTime };
  scenes?: StoredScene[];
  currentSceneId?: string;
}

/** The file itself lies in the project's private directory, named by the id. */
export interface MediaMetadataRecord extends Omit<MediaAsset, 'file' | 'url'> {
  size: number;
  lastModified: number;
}

export interface SavedSound extends HostSound {
  savedAt: string;
}

export interface CustomSticker {
  /** "custom:" and a generated id. */
  id: string;
  name: string;
  dataUrl: string;
  width: number;
  height: number;
  bytes: number;
  createdAt: string;
}

export interface SavedSoundsRecord {
  sounds: SavedSound[];
  lastModified: string;
}

export interface CustomStickersRecord {
  stickers: CustomSticker[];
  lastModified: string;
}
