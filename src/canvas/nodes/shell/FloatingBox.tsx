import { NodeToolbar, Position } from '@xyflow/react';
import type { CSSProperties, ReactNode, SyntheticEvent } from 'react';
import { zLayers } from '@/kit/zLayers';
import { PluggedPart } from '../registry/PluggedPart';

interface FloatingBoxProps {
  side: 'above' | 'below';
  className?: string;
  style?: CSSProperties;
  children: ReactNode;
}

/** React hands the events of a portal to the node around it, which would take them for its own. */
const keep = (event: SyntheticEvent) => event.stopPropagation();

/** Follows its node, at a constant size on screen and over the nodes around it. */
export function FloatingBox({ side, className = '', style, children }: FloatingBoxProps) {
  return (
    <NodeToolbar
      isVisible
      position={side === 'above' ? Position.Top : Position.Bottom}
      offset={side === 'above' ? 34 : 12}
      className={`nodrag nopan nowheel nokey ${className}`}
      style={{ zIndex: zLayers.NODE_UI, ...style }}
      onClick={keep}
      onDoubleClick={keep}
      onContextMenu={keep}
    >
      <PluggedPart>{children}</PluggedPart>
    </NodeToolbar>
  );
}
