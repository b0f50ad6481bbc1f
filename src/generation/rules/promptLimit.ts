import { findImageConstraints, findVideoConstraints, type ModelRequest } from '../checks/modelConstraints';

const ownLimits: Record<string, number> = { 'parlo-minimax-h3': 7000, 'parlo-seed-audio': 3000 };

/** How many characters a model takes as its prompt. */
export function getPromptMaxLength(run: Pick<ModelRequest, 'modelId' | 'taskType' | 'imageCount'>): number {
  const relayed = findVideoConstraints(run).prompt ?? findImageConstraints(run).prompt;
  return relayed?.max ?? ownLimits[run.modelId] ?? 10_000;
}
