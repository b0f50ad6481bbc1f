import { type ReactNode, useCallback, useState } from 'react';
import type { Point } from '@/canvas/model/records';
import { barHeight, floatingGaps } from '@/canvas/view/flow/viewport/aroundNode';
import { clearRoom } from '@/kit/covers/covers';
import type { Edges } from '@/kit/overlays/place';
import { FloatingBox } from './FloatingBox';
import styles from './shell.module.css';

interface Place {
  side: 'below' | 'left' | 'right';
  /** The shift that brings the box into the free part of the window, over the node's edge if it must. */
  shift?: Point;
}

const margin = 12;

function choosePlace(node: Edges, { width, height }: DOMRect): Place {
  const clear = clearRoom();
  const floor = clear.bottom - margin;
  // Without room above the node, its toolbar hangs below it, too.
  const hasHead = node.top - floatingGaps.above - barHeight >= clearRoom('bar').top;
  const y = hasHead ? 0 : barHeight;
  if (node.bottom + floatingGaps.below + y + height <= floor) return { side: 'below', shift: { x: 0, y } };
  const room = { left: node.left - clear.left, right: clear.right - node.right };
  const needed = floatingGaps.right + width + margin;
  const side = room.right >= Math.min(needed, room.left) ? 'right' : 'left';
  const lacking = Math.max(0, needed - room[side]);
  const top = Math.max(clear.top + margin, Math.min(node.top, floor - height));
  return { side, shift: { x: side === 'right' ? -lacking : lacking, y: top - node.top } };
}

interface SidesteppingBoxProps {
  nodeId: string;
  className?: string;
  children: ReactNode;
}

/** Hangs under its node, or beside it where the console would cover it. It decides once, so that a pan never makes it jump. */
export function SidesteppingBox({ nodeId, className = '', children }: SidesteppingBoxProps) {
  const [{ side, shift }, setPlace] = useState<Place>({ side: 'below' });
  const measure = useCallback(
    (box: HTMLElement | null) => {
      const node = document.querySelector(`.react-flow__node[data-id="${CSS.escape(nodeId)}"]`);
      if (box && node) setPlace(choosePlace(node.getBoundingClientRect(), box.getBoundingClientRect()));
    },
    [nodeId],
  );
  return (
    <FloatingBox
      side={side}
      className={`${styles.sidestepping} ${className}`}
      style={{ translate: shift && `${shift.x}px ${shift.y}px` }}
    >
      <div ref={measure}>{children}</div>
    </FloatingBox>
  );
}
