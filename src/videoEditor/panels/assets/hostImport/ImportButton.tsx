/*
 * Joins the import menu to the dialogs for the canvas and the asset library. Choosing one of these
 * sources sets its open flag, and the dialog itself clears it again; an import from the device
 * goes straight to the caller. Both dialogs receive the same bridge, kind and file handler.
 */
import { useState } from 'react';
import type { HostMediaKind } from '@/common/cutBridge/methods';
import type { ImportDialogProps } from './HostImportDialog';
import { ImportMenu } from './ImportMenu';
import { AssetLibraryImportDialog, CanvasImportDialog } from './importDialogs';

interface ImportButtonProps extends Pick<ImportDialogProps, 'bridge' | 'onFilesSelected'> {
  kind?: HostMediaKind;
  disabled: boolean;
  onImportFromDevice: () => void;
}

/** The import menu with the two dialogs that it opens. */
export function ImportButton({ disabled, onImportFromDevice, ...dialog }: ImportButtonProps) {
  // Both dialogs stay mounted while closed, so it is the change of this flag that makes one load
  // its list.
  const [isCanvasOpen, setCanvasOpen] = useState(false);
  const [isLibraryOpen, setLibraryOpen] = useState(false);
  return (
    <>
      <ImportMenu
        disabled={disabled}
        onImportFromCanvas={() => setCanvasOpen(true)}
        onImportFromLibrary={() => setLibraryOpen(true)}
        onImportFromDevice={onImportFromDevice}
      />
      <CanvasImportDialog {...dialog} open={isCanvasOpen} onOpenChange={setCanvasOpen} />
      <AssetLibraryImportDialog {...dialog} open={isLibraryOpen} onOpenChange={setLibraryOpen} />
    </>
  );
}
