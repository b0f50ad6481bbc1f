import { Info } from 'lucide-react';
import { useState } from 'react';
import { keepInside } from '@/kit/keepInside';
import { IconButton } from '../controls/IconButton';
import { zLayers } from '../zLayers';
import { Popover } from './Popover';

/** A panel that holds hints gives its own popover this group, so that a press in one doesn't close the others. */
export const infoHintGroup = 'info-hints';

export interface InfoHintButtonProps {
  /** The name of the setting that the hint explains. */
  label: string;
  text: string;
  open: boolean;
  onToggle: () => void;
  onClose: () => void;
}

/** Stands beside a setting's label, and explains it on a click. */
export function InfoHintButton({ label, text, open, onToggle, onClose }: InfoHintButtonProps) {
  const [button, setButton] = useState<HTMLButtonElement | null>(null);
  return (
    <>
      <IconButton
        ref={setButton}
        size="sm"
        label={`${label}说明`}
        aria-expanded={open}
        onPointerDown={keepInside}
        onClick={onToggle}
      >
        <Info size={14} />
      </IconButton>
      <Popover
        open={open}
        onClose={onClose}
        anchorEl={button}
        placement="top"
        align="center"
        zIndex={zLayers.TOOLTIP}
        group={infoHintGroup}
      >
        <div role="note" className="cx-panel cx-hint" onPointerDown={keepInside}>
          {text}
        </div>
      </Popover>
    </>
  );
}
