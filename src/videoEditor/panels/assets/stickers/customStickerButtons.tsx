/*
 * Offers the two ways to change the user's own stickers, importing files and deleting one. Both
 * hand their running change to `changeStickers`, which reports a failure and then lists the
 * stickers again, so the panel follows the custom stickers store.
 */
import { ImagePlus, X } from 'lucide-react';
import { useState } from 'react';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { useEditor } from '../../../core/hooks/useEditor';
import { useCustomStickersStore } from '../../../stickers/customStickersStore';
import type { StickerItem } from '../../../stickers/records';
import { toast } from '../../../ui/toast';
import { assetsLog } from '../log';
import { CUSTOM_STICKER_TYPES, importCustomStickers } from './customStickerFiles';
import styles from './stickers.module.css';
import { useStickersStore } from './stickersStore';

/**
 * Doesn't reject when `change` does, so callers run on after a failure. The refresh comes in
 * either case: an import of three files that fails at the third has already stored the first two,
 * and these must appear.
 */
async function changeStickers(change: Promise<void>, failure: string): Promise<void> {
  await change.catch(error => {
    assetsLog.error(failure, error);
    toast.error(failure);
  });
  await useStickersStore.getState().refresh();
}

export function CustomStickerImportButton() {
  const [isImporting, setImporting] = useState(false);
  async function importFiles(files: File[]) {
    // Disables the button until the import and the new listing are done, so that two imports can't
    // run side by side and each count the stickers without the other's.
    setImporting(true);
    await changeStickers(importCustomStickers(files), '导入贴纸失败');
    setImporting(false);
  }
  return (
    <div className={styles.import}>
      <Button
        variant="secondary"
        size="sm"
        iconLeft={<ImagePlus />}
        disabled={isImporting}
        onClick={() => chooseFiles(CUSTOM_STICKER_TYPES.join(','), importFiles, { multiple: true })}
      >
        导入贴纸
      </Button>
    </div>
  );
}

export function DeleteCustomStickerButton({ item: { id, name } }: { item: StickerItem }) {
  const { timeline } = useEditor();
  async function remove() {
    const isConfirmed = await confirmDialog({
      title: `删除贴纸「${name}」？`,
      message: '已经用在工程里的这张贴纸会变成空白。删除后无法恢复。',
      confirmLabel: '删除',
    });
    if (!isConfirmed) return;
    // The removal starts only after the confirmation, and its listing is awaited before the tracks
    // are touched.
    await changeStickers(useCustomStickersStore.getState().remove({ stickerId: id }), '删除贴纸失败');
    // The cut is as it was, but its picture isn't: new tracks make the preview draw again.
    timeline.changeTracks(({ tracks }) => ({ ...tracks }));
  }
  return (
    <button type="button" aria-label={`删除贴纸 ${name}`} className={styles.delete} onClick={remove}>
      <X size={12} aria-hidden />
    </button>
  );
}
