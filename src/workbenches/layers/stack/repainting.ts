import { create } from 'zustand';

const repainting = create<{ marks: readonly string[] }>(() => ({ marks: [] }));

const markOf = (nodeId: string, layerId: string) => `${nodeId} ${layerId}`;

/** Marks a layer that a model is working on, so that it can't be moved or edited. Answers how to remove the mark. */
export function markRepainting(nodeId: string, layerId: string): () => void {
  const mark = markOf(nodeId, layerId);
  repainting.setState(({ marks }) => ({ marks: [...marks, mark] }));
  return () => repainting.setState(({ marks }) => ({ marks: marks.filter(other => other !== mark) }));
}

export const isRepainting = (nodeId: string, layerId: string): boolean =>
  repainting.getState().marks.includes(markOf(nodeId, layerId));

export const useIsRepainting = (nodeId: string, layerId: string | undefined): boolean =>
  repainting(({ marks }) => layerId !== undefined && marks.includes(markOf(nodeId, layerId)));
