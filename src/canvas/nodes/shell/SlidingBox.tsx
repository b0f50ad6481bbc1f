import { type ComponentProps, useCallback } from 'react';
import { clamp } from '@/canvas/view/flow/boxes';
import { projection } from '@/canvas/view/flow/projection/projection';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onScreen } from '@/canvas/view/flow/viewport/viewMath';
import { FloatingBox } from './FloatingBox';

const edgeMargin = 16;

/** How far a panel must move sideways from its node's middle to be seen whole. It stays under the node, and leaves with it. */
function slideInto(paneWidth: number, node: { x: number; width: number }, width: number): number {
  const centred = node.x + (node.width - width) / 2;
  const slack = Math.abs(width - node.width) / 2;
  return Math.round(
    clamp(clamp(centred, edgeMargin, paneWidth - edgeMargin - width) - centred, -slack, slack),
  );
}

function keepInView(box: HTMLElement, nodeId: string): () => void {
  let width = 0;
  function place() {
    const bounds = canvasViewport.boundsOf([nodeId]);
    if (!bounds) return;
    const shift = slideInto(canvasViewport.size().width, onScreen(bounds, canvasViewport.current()), width);
    box.style.translate = shift === 0 ? '' : `${shift}px`;
  }
  function measure() {
    width = box.offsetWidth;
    place();
  }
  const sizes = new ResizeObserver(measure);
  sizes.observe(box);
  const stops = [canvasViewport.subscribe(place), projection.subscribe(place), () => sizes.disconnect()];
  return () => {
    for (const stop of stops) stop();
  };
}

/** Hangs under its node. At the canvas's edge it slides sideways, rather than lie under a rail. */
export function SlidingBox({
  nodeId,
  children,
  ...props
}: Omit<ComponentProps<typeof FloatingBox>, 'side'> & { nodeId: string }) {
  const follow = useCallback(
    (content: HTMLElement | null) =>
      content?.parentElement ? keepInView(content.parentElement, nodeId) : undefined,
    [nodeId],
  );
  return (
    <FloatingBox {...props} side="below">
      <div ref={follow}>{children}</div>
    </FloatingBox>
  );
}
