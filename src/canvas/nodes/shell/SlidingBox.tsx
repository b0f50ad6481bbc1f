import { type ComponentProps, useCallback } from 'react';
import type { Box } from '@/canvas/model/geometry';
import { projection } from '@/canvas/view/flow/projection/projection';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onScreen } from '@/canvas/view/flow/viewport/viewMath';
import { clamp } from '@/common/numbers';
import { together } from '@/common/together';
import { clearRoom, onCoversMoved } from '@/kit/covers/covers';
import { FloatingBox } from './FloatingBox';
import { showWhole } from './showWhole';

const edgeMargin = 16;

/** How far a panel must move sideways from its node's middle to be seen whole. It stays under the node, and leaves with it. */
function slideInto(room: Box, node: Box, width: number): number {
  const centred = node.x + (node.width - width) / 2;
  const slack = Math.abs(width - node.width) / 2;
  const [first, last] = [room.x + edgeMargin, room.x + room.width - edgeMargin - width];
  return Math.round(clamp(clamp(centred, first, last) - centred, -slack, slack));
}

function keepInView(box: HTMLElement, nodeId: string): () => void {
  let width = 0;
  function place() {
    const bounds = canvasViewport.boundsOf([nodeId]);
    if (!bounds) return;
    const room = canvasViewport.onPane(clearRoom('card'));
    const shift = slideInto(room, onScreen(bounds, canvasViewport.current()), width);
    box.style.translate = shift === 0 ? '' : `${shift}px`;
  }
  function measure() {
    width = box.offsetWidth;
    place();
  }
  const sizes = new ResizeObserver(measure);
  sizes.observe(box);
  return together(
    canvasViewport.subscribe(place),
    projection.subscribe(place),
    onCoversMoved(place),
    () => sizes.disconnect(),
    showWhole(box, nodeId),
  );
}

/** Hangs under its node, where all of it is seen. At the canvas's edge it slides sideways, rather than lie under a rail. */
export function SlidingBox({
  nodeId,
  children,
  ...props
}: Omit<ComponentProps<typeof FloatingBox>, 'side'> & { nodeId: string }) {
  const follow = useCallback(
    (content: HTMLElement | null) => {
      const box = content?.closest<HTMLElement>('.react-flow__node-toolbar');
      return box ? keepInView(box, nodeId) : undefined;
    },
    [nodeId],
  );
  return (
    <FloatingBox {...props} side="below">
      <div ref={follow}>{children}</div>
    </FloatingBox>
  );
}
