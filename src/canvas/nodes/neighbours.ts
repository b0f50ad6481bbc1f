import type { Size } from '@/canvas/model/records';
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
  enterSketch: ((nodeId: string, size: Size) => void) | undefined;
  layerSplitRegionTool: LayerSplitRegionTool | undefined;
  /** The asset library listens to the requests to save into it. */
  canSaveToLibrary: boolean;
  /** The dialog in which frames of a film are picked freely listens to the requests to open it. */
  hasFrameExtractor: boolean;
}

export const { neighbours: nodesNeighbours, connect: connectNodes } = createSeams<NodesNeighbours>('nodes', {
  enterSketch: undefined,
  layerSplitRegionTool: undefined,
  canSaveToLibrary: false,
  hasFrameExtractor: false,
});
