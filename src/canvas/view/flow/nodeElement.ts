import { canvasViewport } from './viewport/canvasViewport';

/** Nothing for a node that is out of view. */
export function findNodeElement(nodeId: string): HTMLElement | undefined {
  const selector = `.react-flow__node[data-id="${CSS.escape(nodeId)}"]`;
  return canvasViewport.element()?.querySelector<HTMLElement>(selector) ?? undefined;
}
