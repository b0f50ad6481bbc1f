import { NodeToolbar, Position } from '@xyflow/react';
import type { CSSProperties, ReactNode } from 'react';
import { floatingGaps } from '@/canvas/view/flow/viewport/aroundNode';
import { coversCanvas } from '@/kit/covers/covers';
import { keepInside } from '@/kit/keepInside';
import { zLayers } from '@/kit/zLayers';
import { PluggedPart } from '../registry/PluggedPart';

const positions = { above: Position.Top, below: Position.Bottom, left: Position.Left, right: Position.Right };

interface FloatingBoxProps {
  side: keyof typeof positions;
  gap?: number;
  /** Whether the console gives way to it. */
  isCard?: boolean;
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/**
 * Follows its node, at a constant size on screen and over the nodes around it. React hands the events of a portal to the
 * node around it, which would take them for its own.
 */
export function FloatingBox({
  side,
  gap = floatingGaps[side],
  isCard = side !== 'above',
  className = '',
  style,
  children,
}: FloatingBoxProps) {
  return (
    <NodeToolbar
      isVisible
      position={positions[side]}
      align={side === 'left' || side === 'right' ? 'start' : 'center'}
      offset={gap}
      className={`nodrag nopan nowheel nokey ${className}`}
      style={{ zIndex: zLayers.NODE_UI, ...style }}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onContextMenu={keepInside}
    >
      <div ref={isCard ? coversCanvas('card') : undefined}>
        <PluggedPart>{children}</PluggedPart>
      </div>
    </NodeToolbar>
  );
}
