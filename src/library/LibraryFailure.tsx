import { LateDialogFailure, LateNothing } from '@/kit/late/LateFailure';
import type { LateFailureProps } from '@/kit/late/latePart';
import { closeLibrary, useLibraryWindow } from './window/windowState';

/** The library's code couldn't be loaded, which matters once the user opens its window. */
export function LibraryFailure(failure: LateFailureProps<object>) {
  const isOpen = useLibraryWindow(state => state.isOpen);
  return isOpen ? (
    <LateDialogFailure {...failure} given={{ onClose: closeLibrary }} />
  ) : (
    <LateNothing {...failure} />
  );
}
