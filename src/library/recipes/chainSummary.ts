/*
 * Reduces a chain to the few facts the details show, reading the root node's untyped data with
 * care.
 */
import { isUsableText } from '@/common/texts';
import type { RecipeChain } from './records';

export interface ChainSummary {
  prompt: string;
  /** How many reference pictures it takes. */
  inputCount: number;
  modelName: string | null;
  aspectRatio: string | null;
}

/**
 * Takes the first usable text, trimmed; null if there is none.
 */
const firstText = (...values: unknown[]) => values.find(isUsableText)?.trim() ?? null;

export function summarizeChain({ rootNodeId, nodes, assets = [] }: RecipeChain): ChainSummary {
  const root = nodes.find(({ id }) => id === rootNodeId);
  const { prompt, originalPrompt, modelName, aspectRatio } = root?.data ?? {};
  // The root's own assets count only as `ref`, those of other nodes in any role.
  const inputs = root ? assets.filter(({ role, nodeId }) => role === 'ref' || nodeId !== rootNodeId) : [];
  // Distinct URLs are counted: two inputs sharing one `cosUrl` give 1, and an input without a URL
  // gives 0.
  return {
    prompt: firstText(prompt, originalPrompt) ?? '',
    inputCount: new Set(inputs.flatMap(({ cosUrl }) => cosUrl || [])).size,
    modelName: firstText(modelName),
    aspectRatio: firstText(aspectRatio),
  };
}

export const inputsLabel = (count: number) => (count > 0 ? `${count} 张参考图` : '无需参考图');
