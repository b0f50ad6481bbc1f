import type { SavedBy } from '@/common/projectVersions';

/**
 * The video editor's work on a project, as files: whatever carries a project's media carries these as well. The editor's
 * own copy lies in this browser's databases, and no other device sees that.
 */
export interface ProjectCut {
  /** The hash of the document's bytes. Equal hashes mean the same cut. */
  hash: string;
  /** The address of the document: the timeline, and what there is to know of its media. */
  document: string;
  /** The addresses of its media, by the ids under which the document names them. */
  media: Record<string, string>;
}

/**
 * A project's stored body. This room keeps the canvas lists without looking into them; the rooms that do name their
 * types: `ProjectRecord<CanvasNode, CanvasConnection>`.
 */
export interface ProjectRecord<Node = unknown, Connection = unknown, Originality = unknown> {
  nodes: Node[];
  connections: Connection[];
  projectName: string;
  version: string;
  /** When it was saved. */
  timestamp: number;
  savedBy?: SavedBy;
  originality?: Originality;
  cut?: ProjectCut;
  /** Given only in a body that stands in the settings store. */
  savedAt?: number;
}

/** A project as the home lists it. */
export interface ProjectListEntry {
  id: string;
  name: string;
  /** When the content was last saved. */
  lastModified: number;
  nodeCount: number;
  /** The project's id in the originality ledger. */
  systemId: string;
  /** The generated share of its media, in hundredths of a percent. */
  originalityPctBp?: number;
  /** The cover: an asset URL or a data URL. */
  thumbnail?: string;
  /** The user chose the cover. */
  coverPinned?: boolean;
  /** When name, pinned cover or place were last changed. */
  metaAt?: number;
}

export interface TrashedProject extends ProjectListEntry {
  deletedAt: number;
}

/** A project that was deleted for good. It hides every entry of its id that was last saved before `deletedAt`. */
export interface ProjectTombstone {
  id: string;
  deletedAt: number;
}

export interface ProjectsIndex {
  schemaVersion: number;
  /** Newest first. */
  projects: ProjectListEntry[];
  /** Last deleted first. */
  trashed: TrashedProject[];
  deleted: ProjectTombstone[];
}
