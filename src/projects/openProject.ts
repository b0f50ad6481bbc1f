import { create } from 'zustand';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import type { ProjectListEntry } from '@/storage/projects/records';

export type SaveStatus = 'idle' | 'saving' | 'saved' | 'error';

/** What the canvas held when the project opened: as long as it holds these very lists, there is nothing to save. */
export interface LoadBaseline {
  projectId: string;
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  /** Opening has mended or completed the project, so it is to be saved once. */
  mustSave: boolean;
}

export interface OpenProjectState {
  /** The project whose canvas `openDocument` holds; null while the home shows. */
  project: ProjectListEntry | null;
  baseline: LoadBaseline | null;
  /** A project is being loaded. */
  isOpening: boolean;
  isExporting: boolean;
  saveStatus: SaveStatus;
}

export const useOpenProject = create<OpenProjectState>()(() => ({
  project: null,
  baseline: null,
  isOpening: false,
  isExporting: false,
  saveStatus: 'idle',
}));

export const currentProject = (): ProjectListEntry | null => useOpenProject.getState().project;
