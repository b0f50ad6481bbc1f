import type { CanvasNodeData } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';
import type { RunResult } from './runner/dispatchContract';

/** What the generation room needs of later rooms and of later work. None of these may throw. */
export interface GenerationNeighbours {
  /** A run has cost something. */
  refreshCreditsSilently(): void;
  /** A tool's result has come after its run had ended: the node's record tells what the tool would have done to it. */
  finishLateResult(data: CanvasNodeData, result: RunResult): Promise<RunResult>;
  /**
   * Brings the pictures up to date that these nodes draw themselves. Answers what has become of an address that one of them
   * had, or nothing when one can't be drawn, which the user has read: the older picture isn't what he means.
   */
  drawPictures(
    nodeIds: readonly string[],
  ): Promise<((address: string, nodeId?: string) => string) | undefined>;
}

const nobody: GenerationNeighbours = {
  refreshCreditsSilently: () => {},
  finishLateResult: async (_, result) => result,
  drawPictures: async () => address => address,
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
