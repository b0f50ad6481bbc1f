import { canvasViewport } from './viewport/canvasViewport';

/** The element of a node; nothing for one that is out of view. */
export function findNodeElement(nodeId: string): HTMLElement | undefined {
  const selector = `.react-flow__node[data-id="${CSS.escape(nodeId)}"]`;
  return canvasViewport.element()?.querySelector<HTMLElement>(selector) ?? undefined;
}
