import { createSeams } from '@/common/seams';

/** What the generation room needs of later rooms and of later work. None of these may throw. */
export interface GenerationNeighbours {
  /** A run has cost something. */
  refreshCreditsSilently(): void;
}

const nobody: GenerationNeighbours = {
  refreshCreditsSilently: () => {},
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
