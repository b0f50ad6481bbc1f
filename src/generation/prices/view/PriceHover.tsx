import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { Popover } from '@/kit/overlays/Popover';
import { pointedAt } from '@/kit/overlays/pointedAt';
import styles from './price.module.css';

/** Long enough to cross the gap between the price and its details. */
const leaveMs = 180;

interface PriceHoverProps {
  text: string;
  title?: string;
  className?: string;
  zIndex?: number;
  /** The details. */
  children: ReactNode;
}

/** A price that shows its details above itself while the pointer is on either. A click pins them. */
export function PriceHover({ text, title, className = '', zIndex, children }: PriceHoverProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [shown, setShown] = useState<'hovered' | 'pinned'>();
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(leaving.current), []);

  const hover = useMemo(() => {
    function show() {
      clearTimeout(leaving.current);
      setShown(now => now ?? 'hovered');
    }
    function onPointerLeave() {
      leaving.current = setTimeout(() => setShown(now => (now === 'pinned' ? now : undefined)), leaveMs);
    }
    return { ...pointedAt(show), onPointerLeave };
  }, []);
  const pin = (event: MouseEvent | KeyboardEvent) => {
    // A price inside a run button is part of that button.
    if (anchor?.closest('button')) return;
    event.preventDefault();
    event.stopPropagation();
    setShown(shown === 'pinned' ? undefined : 'pinned');
  };

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: it also stands inside buttons, where no button may */}
      <span
        {...hover}
        ref={setAnchor}
        role="button"
        tabIndex={0}
        title={title}
        aria-expanded={!!shown}
        className={`${styles.price} ${className}`}
        onClick={pin}
        onKeyDown={event => (event.key === 'Enter' || event.key === ' ') && pin(event)}
      >
        {text}
      </span>
      <Popover
        open={!!shown}
        onClose={() => setShown(undefined)}
        anchorEl={anchor}
        placement="top"
        align="end"
        zIndex={zIndex}
      >
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: only keeps a click in the details from running what they price */}
        <div
          {...hover}
          role="dialog"
          aria-label="价格明细"
          className={`cx-panel ${styles.details}`}
          onClick={event => event.stopPropagation()}
        >
          {children}
        </div>
      </Popover>
    </>
  );
}
