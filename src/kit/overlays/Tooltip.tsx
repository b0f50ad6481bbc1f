import type { ReactNode } from 'react';
import type { Placement } from './Popover';

export interface TooltipProps {
  content: ReactNode;
  /** How long the pointer rests before the tooltip shows, in ms. */
  delay?: number;
  placement?: Placement;
  gap?: number;
  zIndex?: number;
  /** The tooltip can be hovered and clicked. */
  interactive?: boolean;
  /** The trigger: one element that takes a `ref` and pointer handlers. */
  children: ReactNode;
}

export function Tooltip({ children }: TooltipProps) {
  return children;
}
