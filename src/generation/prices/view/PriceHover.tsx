import { type KeyboardEvent, type MouseEvent, type ReactNode, useState } from 'react';
import { Popover } from '@/kit/overlays/Popover';
import { useHoverOpenState } from '@/kit/overlays/useHoverOpenState';
import styles from './price.module.css';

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
  const { open: isHovered, closeNow, triggerProps, contentProps } = useHoverOpenState();
  const [isPinned, setPinned] = useState(false);
  const isOpen = isHovered || isPinned;
  function close() {
    setPinned(false);
    closeNow();
  }
  const pin = (event: MouseEvent | KeyboardEvent) => {
    // A price inside a run button is part of that button.
    if (anchor?.closest('button')) return;
    event.preventDefault();
    event.stopPropagation();
    if (isPinned) close();
    else setPinned(true);
  };

  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: it also stands inside buttons, where no button may */}
      <span
        {...triggerProps}
        ref={setAnchor}
        role="button"
        tabIndex={0}
        title={title}
        aria-expanded={isOpen}
        className={`${styles.price} ${className}`}
        onClick={pin}
        onKeyDown={event => (event.key === 'Enter' || event.key === ' ') && pin(event)}
      >
        {text}
      </span>
      <Popover open={isOpen} onClose={close} anchorEl={anchor} placement="top" align="end" zIndex={zIndex}>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: only keeps a click in the details from running what they price */}
        <div
          {...contentProps}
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
