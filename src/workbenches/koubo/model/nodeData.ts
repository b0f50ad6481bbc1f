import { shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { createKouboState, kouboFields } from './state';

/** The data of a new talking-head node. Made from a picture, it has that one speak. */
export function createKouboNodeData(sources: readonly CanvasNodeData[] = []) {
  const state = createKouboState();
  const portraitImage = sources.map(shownImageOf).find(Boolean);
  return {
    nodeKind: 'koubo' as const,
    prompt: '口播',
    status: 'idle' as const,
    ...kouboFields({ ...state, materials: { ...state.materials, ...(portraitImage && { portraitImage }) } }),
  };
}
