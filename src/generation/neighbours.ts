import { createSeams } from '@/common/seams';

/** What the generation room needs of later rooms and of later work. None of these may throw. */
export interface GenerationNeighbours {
  /** A run has cost something. */
  refreshCreditsSilently(): void;
  /** Whether a node's card holds crops or library images that the document doesn't know of. */
  hasSessionRefs(nodeId: string): boolean;
}

const nobody: GenerationNeighbours = {
  refreshCreditsSilently: () => {},
  hasSessionRefs: () => false,
};

export const { neighbours, connect: connectGenerationNeighbours } = createSeams('generation', nobody);
