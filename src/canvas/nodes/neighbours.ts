import { createSeams } from '@/common/seams';

/** The tool with which the user marks regions of a picture for a layer split. It is open on one node at most. */
export interface LayerSplitRegionTool {
  subscribe(listener: () => void): () => void;
  nodeId(): string | null;
  close(): void;
  /** Does nothing when none is selected. */
  removeSelectedRegion(): void;
}

/** What the toolbar's menu shows of the workbench that splits a picture into layers. */
export interface LayerSplit {
  modelId(): string;
  resolutions: readonly string[];
  readResolution(): string;
  writeResolution(resolution: string): void;
  /** Marks what to split out of the picture. */
  openCustomSplit?(nodeId: string): void;
}

/** A node offers no control for what is absent here. */
interface NodesNeighbours {
  layerSplit: LayerSplit | undefined;
  layerSplitRegionTool: LayerSplitRegionTool | undefined;
}

export const { neighbours: nodesNeighbours, connect: connectNodes } = createSeams<NodesNeighbours>('nodes', {
  layerSplit: undefined,
  layerSplitRegionTool: undefined,
});
