import {
  cloneElement,
  type HTMLAttributes,
  isValidElement,
  type ReactElement,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useId,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { zLayers } from '../zLayers';
import { overlayRoot } from './overlayRoot';
import type { Placement } from './place';
import { TooltipBubble } from './TooltipBubble';
import { createTooltipTimer, type TooltipPhase } from './tooltipTimer';

export interface TooltipProps {
  content: ReactNode;
  /** How long the pointer rests before the tooltip shows, in ms. */
  delay?: number;
  placement?: Placement;
  gap?: number;
  zIndex?: number;
  /** The tooltip can be hovered and clicked. */
  interactive?: boolean;
  /** The trigger: one element that takes pointer and focus handlers. */
  children: ReactNode;
}

type TriggerProps = HTMLAttributes<HTMLElement>;

export function Tooltip({ children, ...props }: TooltipProps) {
  if (!isValidElement<TriggerProps>(children)) return children;
  return <TriggerWithTooltip {...props} trigger={children} />;
}

function TriggerWithTooltip({
  trigger,
  content,
  delay = 600,
  placement = 'top',
  gap = 8,
  zIndex = zLayers.TOOLTIP,
  interactive = false,
}: Omit<TooltipProps, 'children'> & { trigger: ReactElement<TriggerProps> }) {
  const [phase, setPhase] = useState<TooltipPhase>('hidden');
  const [timer] = useState(() => createTooltipTimer(setPhase));
  const [anchor, setAnchor] = useState<Element | null>(null);
  const id = useId();
  useEffect(() => timer.stop, [timer]);

  const own = trigger.props;
  const isShown = phase !== 'hidden' && anchor !== null && content != null && content !== '';
  const show = (event: SyntheticEvent) => {
    setAnchor(event.currentTarget);
    timer.show(delay);
  };
  const described = [own['aria-describedby'], isShown && id].filter(Boolean).join(' ');
  return (
    <>
      {cloneElement(trigger, {
        'aria-describedby': described || undefined,
        onPointerEnter: chain(own.onPointerEnter, show),
        onPointerLeave: chain(own.onPointerLeave, () => timer.leave(interactive)),
        onFocus: chain(own.onFocus, event => isFocusVisible(event.target) && show(event)),
        onBlur: chain(own.onBlur, timer.hide),
      })}
      {isShown &&
        createPortal(
          <TooltipBubble
            id={id}
            anchor={anchor}
            placement={placement}
            gap={gap}
            zIndex={zIndex}
            interactive={interactive}
            timer={timer}
            phase={phase}
          >
            {content}
          </TooltipBubble>,
          overlayRoot(),
        )}
    </>
  );
}

/** The trigger's own handler runs first. */
function chain<Event extends SyntheticEvent>(
  own: ((event: Event) => void) | undefined,
  added: (event: Event) => unknown,
) {
  return (event: Event) => {
    own?.(event);
    added(event);
  };
}

function isFocusVisible(element: Element): boolean {
  try {
    return element.matches(':focus-visible');
  } catch {
    return true;
  }
}
