import { create } from 'zustand';

const repainting = create<{ marks: readonly string[] }>(() => ({ marks: [] }));

const markOf = (nodeId: string, layerId: string) => `${nodeId} ${layerId}`;

/** Says that a model is at work on a layer: it can't be moved or edited meanwhile. Answers how to take the mark off. */
export function markRepainting(nodeId: string, layerId: string): () => void {
  const mark = markOf(nodeId, layerId);
  repainting.setState(({ marks }) => ({ marks: [...marks, mark] }));
  return () => repainting.setState(({ marks }) => ({ marks: marks.filter(other => other !== mark) }));
}

export const isRepainting = (nodeId: string, layerId: string): boolean =>
  repainting.getState().marks.includes(markOf(nodeId, layerId));

export const useIsRepainting = (nodeId: string, layerId: string | undefined): boolean =>
  repainting(({ marks }) => layerId !== undefined && marks.includes(markOf(nodeId, layerId)));
