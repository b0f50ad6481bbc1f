import type { LucideIcon } from 'lucide-react';
import { type ComponentType, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';

interface DialogButtonProps {
  label: string;
  Icon: LucideIcon;
  Dialog: ComponentType<{ onClose(): void }>;
  /** Shown in place of the label, beside the pointer. */
  tooltip?: string;
}

/** A button that opens a dialog. With a tooltip, it is only its icon. */
export function DialogButton({ label, Icon, Dialog, tooltip }: DialogButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const open = () => setOpen(true);
  return (
    <>
      {tooltip ? (
        <Tooltip content={tooltip} placement="bottom">
          <IconButton label={label} onClick={open}>
            <Icon />
          </IconButton>
        </Tooltip>
      ) : (
        <Button variant="ghost" size="sm" iconLeft={<Icon />} onClick={open}>
          {label}
        </Button>
      )}
      {isOpen && <Dialog onClose={() => setOpen(false)} />}
    </>
  );
}
