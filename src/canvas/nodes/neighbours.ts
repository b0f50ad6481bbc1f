import { createSeams } from '@/common/seams';

/** The tool with which the user marks regions of a picture for a layer split. It is open on one node at most. */
export interface LayerSplitRegionTool {
  subscribe(listener: () => void): () => void;
  nodeId(): string | null;
  close(): void;
  /** Does nothing when none is selected. */
  removeSelectedRegion(): void;
}

/** A node offers no control for what is absent here. */
interface NodesNeighbours {
  layerSplitRegionTool: LayerSplitRegionTool | undefined;
}

export const { neighbours: nodesNeighbours, connect: connectNodes } = createSeams<NodesNeighbours>('nodes', {
  layerSplitRegionTool: undefined,
});
