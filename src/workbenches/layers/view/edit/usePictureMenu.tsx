import type { ReactNode } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { chooseFiles } from '@/kit/chooseFiles';
import { toast } from '@/kit/dialogs/toast';
import { useReferenceImageSourcePicker } from '@/library/picking/useReferenceImageSourcePicker';
import type { PictureSource } from '../actions/pictures';

/** A menu that takes a picture from the disk, from another node of the canvas or from the library. */
export function usePictureMenu(
  nodeId: string,
  onPicture: (source: PictureSource) => void,
): { openMenu(anchor: Element): void; overlays: ReactNode } {
  const { openMenu, overlays } = useReferenceImageSourcePicker<null>({
    getCanvasNodes: () => openDocument.nodes.filter(({ id }) => id !== nodeId),
    canvasLabel: '从画布选',
    onToast: toast.error,
    onLocal: () => chooseFiles('image/*', ([file]) => onPicture(file)),
    confirm: action => action(),
    onPicked: (_, { url }) => onPicture({ url }),
  });
  return { openMenu: anchor => openMenu(anchor, null), overlays };
}
