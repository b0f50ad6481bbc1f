import type { CanvasNodeData } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';
import type { RunResult } from './runner/dispatchContract';

/** What the generation room needs of later rooms and of later work. None of these may throw. */
export interface GenerationNeighbours {
  /** A run has cost something. */
  refreshCreditsSilently(): void;
  /** A tool's result has come after its run had ended: the node's record tells what the tool would have done to it. */
  finishLateResult(data: CanvasNodeData, result: RunResult): Promise<RunResult>;
  /** Brings pictures up to date that nodes draw themselves. Answers their new addresses by those that they had. */
  drawPictures(): Promise<ReadonlyMap<string, string>>;
}

const nobody: GenerationNeighbours = {
  refreshCreditsSilently: () => {},
  finishLateResult: async (_, result) => result,
  drawPictures: async () => new Map(),
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
