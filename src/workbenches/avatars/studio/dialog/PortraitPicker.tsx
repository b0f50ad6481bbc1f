import { useEffect, useEffectEvent, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { libraryImageChoices, type MediaChoice } from '@/library/picking/choices';
import { MediaPickerDialog } from '@/library/picking/MediaPickerDialog';
import { libraryManager } from '@/storage/services';
import { useStudioImages } from '../services';

interface PortraitPickerProps {
  mode: 'library' | 'canvas' | 'images';
  getCanvasImages?(): MediaChoice[];
  /** With the id of a portrait that was kept. */
  onPick(url: string, studioImageId?: string): void;
  onRemoveImage(id: string): void;
  onFailure(text: string): void;
  onClose(): void;
}

/** Offers a reference from the library, the canvas or the portraits that were kept. */
export function PortraitPicker(props: PortraitPickerProps) {
  const { mode, getCanvasImages, onPick, onRemoveImage, onFailure, onClose } = props;
  const images = useStudioImages();
  const [canvasImages] = useState(() => (mode === 'canvas' && getCanvasImages?.()) || []);
  const [libraryImages, setLibraryImages] = useState<MediaChoice[]>();

  const fail = useEffectEvent((error: unknown) => {
    onClose();
    onFailure(`读取资产库失败：${errorMessage(error)}`);
  });
  useEffect(() => {
    if (mode !== 'library') return;
    let isOpen = true;
    libraryManager.getNonSoraLibraryAssets().then(
      items => isOpen && setLibraryImages(libraryImageChoices(items)),
      error => isOpen && fail(error),
    );
    return () => {
      isOpen = false;
    };
  }, [mode]);

  const choices = { library: libraryImages ?? [], canvas: canvasImages, images }[mode];
  return (
    <MediaPickerDialog<Pick<MediaChoice, 'id' | 'name' | 'url'>>
      mode={mode}
      instant
      choices={choices}
      loading={mode === 'library' && !libraryImages}
      onPick={([picked]) => picked && onPick(picked.url, mode === 'images' ? picked.id : undefined)}
      onRemove={mode === 'images' ? ({ id }) => onRemoveImage(id) : undefined}
      onClose={onClose}
    />
  );
}
