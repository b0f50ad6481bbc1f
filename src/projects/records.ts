import type { OriginalityLedger } from '@/canvas/model/originality/records';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import type { SavedBy } from '@/common/projectVersions';
import type { ProjectCut, ProjectRecord } from '@/storage/projects/records';

/** A project's stored body, with what the canvas knows of it. */
export type StudioProject = ProjectRecord<CanvasNode, CanvasConnection, OriginalityLedger>;

/** What a save takes from the open project, all of it at one moment. */
export interface ProjectContent {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  projectName: string;
  originality?: OriginalityLedger;
  cut?: ProjectCut;
  /** The history of the stored body that it comes from. */
  savedBy?: SavedBy;
  timestamp?: number;
  version?: string;
}
