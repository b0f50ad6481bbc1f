import { Info } from 'lucide-react';
import { type SyntheticEvent, useState } from 'react';
import { IconButton } from '../controls/IconButton';
import { zLayers } from '../zLayers';
import { Popover } from './Popover';

/** A panel that holds hints gives its own popover this group, so that a press in one doesn't close the others. */
export const infoHintGroup = 'info-hints';

export interface InfoHintButtonProps {
  /** Of the setting that it explains. */
  label: string;
  text: string;
  open: boolean;
  onToggle: () => void;
  onClose: () => void;
}

const keep = (event: SyntheticEvent) => event.stopPropagation();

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
        onPointerDown={keep}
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
        <div role="note" className="cx-panel cx-hint" onPointerDown={keep}>
          {text}
        </div>
      </Popover>
    </>
  );
}
