/*
 * Takes the cover picture from a local file or from the canvas, depending on `from`, and shows the
 * current choice. Both ways end in `take`, which passes the file on together with its source; the
 * picture itself is kept by the parent. Whether the canvas dialog is open is held in the export
 * dialog's store.
 */
import { useCallback, useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { CanvasImportDialog } from '../../panels/assets/hostImport/importDialogs';
import { toast } from '../../ui/toast';
import { useExportDialogStore } from '../exportDialogStore';
import styles from './cover.module.css';
import type { CoverImage } from './useExportCover';

const canvasCopy = {
  title: '从画布选择封面',
  empty: '当前画布上没有图片。',
  confirm: '用作封面',
  busy: '正在读取…',
};

interface CoverImagePickerProps {
  from: CoverImage['from'];
  image?: CoverImage;
  bridge?: WorkbenchBridge;
  onChange: (image: CoverImage) => void;
}

export function CoverImagePicker({ from, image, bridge, onChange }: CoverImagePickerProps) {
  const { childDialogOpen, setChildDialogOpen } = useExportDialogStore();
  // The flag lives in the store and would outlast this component, so it is cleared on unmounting.
  useEffect(() => () => setChildDialogOpen(false), [setChildDialogOpen]);

  function take(file: File | undefined) {
    if (!file) return;
    // `accept` is only a hint to the file dialog, where the user can still choose another kind of
    // file, so the type is checked again.
    if (from === 'local' && !file.type.startsWith('image/')) toast.warning('请选择图片文件');
    else onChange({ blob: file, name: file.name, from });
  }

  return (
    <div className="cx-row cx-apart">
      <div className={styles.preview}>{image ? <BlobPicture blob={image.blob} /> : '未选择'}</div>
      <div className={styles.choice}>
        {from === 'local' ? (
          <FileButton size="sm" accept="image/*" onChoose={take}>
            {image ? '重新选择' : '选择本地图片'}
          </FileButton>
        ) : (
          <Button size="sm" variant="secondary" onClick={() => setChildDialogOpen(true)}>
            {image ? '重新选择' : '从画布选择'}
          </Button>
        )}
        {image && <p title={image.name}>{image.name}</p>}
      </div>
      <CanvasImportDialog
        bridge={bridge}
        kind="image"
        single
        copy={canvasCopy}
        open={childDialogOpen}
        onOpenChange={setChildDialogOpen}
        onFilesSelected={([file]) => take(file)}
      />
    </div>
  );
}

function BlobPicture({ blob }: { blob: Blob }) {
  // Holds the picture that failed rather than a flag, so that choosing another one shows it
  // without a reset.
  const [broken, setBroken] = useState<Blob>();
  // React runs the returned cleanup when the image goes away or the callback changes. Tying the
  // callback to the blob keeps one address for as long as the blob stays the same; a new function
  // on each render would load the picture again every time.
  const show = useCallback(
    (picture: HTMLImageElement) => {
      const address = URL.createObjectURL(blob);
      picture.src = address;
      return () => URL.revokeObjectURL(address);
    },
    [blob],
  );
  return broken === blob ? (
    '图片无法读取'
  ) : (
    <img className="cx-cover" ref={show} alt="封面" onError={() => setBroken(blob)} />
  );
}
