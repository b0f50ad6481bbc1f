import { create } from 'zustand';

interface ExportDialogState {
  open: boolean;
  /** A draft is being written. */
  busy: boolean;
  /** Escape belongs to a dialog inside the export dialog. */
  childDialogOpen: boolean;
  /** Outlives the dialog: a run that was cancelled or is being delivered goes on when it closes. */
  stage: 'idle' | 'picking' | 'exporting' | 'delivering';
  setOpen(open: boolean): void;
  setBusy(busy: boolean): void;
  setChildDialogOpen(childDialogOpen: boolean): void;
}

export const useExportDialogStore = create<ExportDialogState>(set => ({
  open: false,
  busy: false,
  childDialogOpen: false,
  stage: 'idle',
  setOpen: open => set({ open }),
  setBusy: busy => set({ busy }),
  setChildDialogOpen: childDialogOpen => set({ childDialogOpen }),
}));
