import { useState } from 'react';

/** What a button needs that opens a popover or menu beside itself and closes it again, and what that needs. */
export function usePopoverButton(opens: 'menu' | 'dialog') {
  const [anchorEl, setAnchorEl] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  return {
    button: {
      ref: setAnchorEl,
      'aria-haspopup': opens,
      'aria-expanded': open,
      onClick: () => setOpen(!open),
    },
    popover: { open, anchorEl, onClose: () => setOpen(false) },
  };
}
