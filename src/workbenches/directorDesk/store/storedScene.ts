import type { CanvasNodeData } from '@/canvas/model/records';

/** The scene's text in a node; null when it has none yet. */
export const storedSceneOf = (data: CanvasNodeData | undefined): string | null => {
  const text = data?.directorDeskProject;
  return typeof text === 'string' && text ? text : null;
};
