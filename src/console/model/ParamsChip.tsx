import { ChevronDown, Settings2 } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { Popover } from '@/kit/overlays/Popover';
import { ControlChip } from '../shell/ControlChip';

export interface OpenState {
  open: boolean;
  onOpenChange(open: boolean): void;
}

/** Tells the settings in one line, and opens their popover. */
export function ParamsChip({
  summary,
  open,
  onOpenChange,
  children,
}: OpenState & { summary: string; children: ReactNode }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // The console is as wide as its chips. One that grew with its text would move a slider under the pointer.
  useLayoutEffect(() => {
    if (anchor) anchor.style.width = open ? `${anchor.offsetWidth + 1}px` : '';
  }, [anchor, open]);
  return (
    <>
      <ControlChip
        ref={setAnchor}
        title="参数设置"
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => onOpenChange(!open)}
      >
        <Settings2 aria-hidden />
        <span>{summary}</span>
        <ChevronDown data-chevron aria-hidden />
      </ControlChip>
      <Popover open={open} onClose={() => onOpenChange(false)} anchorEl={anchor} placement="top" gap={10}>
        {children}
      </Popover>
    </>
  );
}
