import { useEffect, useMemo, useRef, useState } from 'react';
import { pointedAt } from './pointedAt';

/** Long enough for the pointer to cross from the button to its menu. */
const closeDelayMs = 150;

/** A menu that opens under the pointer, and stays while the pointer is on its button or on itself. */
export function useHoverOpenState() {
  const [open, setOpen] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const actions = useMemo(() => {
    const stay = () => clearTimeout(timer.current);
    const now = (next: (isOpen: boolean) => boolean) => () => {
      stay();
      setOpen(next);
    };
    const [openNow, closeNow] = [now(() => true), now(() => false)];
    function closeLater() {
      stay();
      timer.current = setTimeout(closeNow, closeDelayMs);
    }
    return {
      openNow,
      closeNow,
      toggle: now(isOpen => !isOpen),
      triggerProps: { ...pointedAt(openNow), onPointerLeave: closeLater },
      contentProps: { onPointerEnter: stay, onPointerLeave: closeLater },
    };
  }, []);
  return { open, ...actions };
}
