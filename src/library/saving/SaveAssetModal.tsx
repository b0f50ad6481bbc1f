/*
 * Asks where a picture, film or sound is to be saved, and wraps the general save dialog for that
 * purpose. The name and the choice between material and recipe live in `SaveDialog`; the
 * material's place lives here, and the two meet in `save`. Changed defaults remount the whole
 * dialog, since its state reads them only at the start.
 */
import { useState } from 'react';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryMediaType } from '@/storage/library/libraryManager';
import { assetPinyinPrefix } from '@/storage/library/pinyinInitials';
import { AudioPlayer } from '../audio/AudioPlayer';
import { MediaTile } from '../pane/MediaTile';
import { mediaCategories } from './categories';
import { type Filing, placeOf, type SaveTarget } from './records';
import { SaveDialog, type SaveDialogOptions } from './SaveDialog';
import { SaveTargetPicker } from './SaveTargetPicker';
import styles from './saving.module.css';

export interface SaveAssetModalProps extends SaveDialogOptions {
  isOpen: boolean;
  previewUrl?: string;
  mediaType?: LibraryMediaType;
  initialCategory?: string;
  onConfirm(name: string, category: string, pinyinPrefix: string, filing: Filing): unknown;
}

function Preview({ url, type }: { url: string; type?: LibraryMediaType }) {
  // Sound must be named by its type. Without a type, a URL ending in .mp4 or .webm, in upper or
  // lower case, is shown as a film and any other as a picture.
  if (type === 'audio') return <AudioPlayer audioUrl={url} />;
  return (
    <div className={styles.picture}>
      <MediaTile url={url} type={type ?? (/\.(mp4|webm)$/i.test(url) ? 'video' : 'image')} />
    </div>
  );
}

function MediaDialog({ previewUrl, mediaType, initialCategory, onConfirm, ...options }: SaveAssetModalProps) {
  const { last } = options;
  // The place of the item before is taken over only if that was saved as material; a recipe's
  // target belongs to the recipe folders. Otherwise the given category counts, then one that suits
  // the medium.
  const [target, setTarget] = useState<SaveTarget>(
    last?.mode === 'material'
      ? last.target
      : { kind: 'category', id: initialCategory ?? (mediaType === 'audio' ? '音频' : '人物') },
  );
  // Called by `SaveDialog` with the name already trimmed. The place is read at that moment, and
  // the caller's result is returned so that the dialog can wait for it.
  function save(name: string, pinyinPrefix: string) {
    const { category, filing } = placeOf(target);
    return onConfirm(name, category, pinyinPrefix, filing);
  }
  return (
    <SaveDialog
      {...options}
      title="保存到资产库"
      maxNameLength={30}
      materialDescription="存一份作品文件，可直接 @ 引用"
      firstRecipeCategory="人物"
      preview={previewUrl && <Preview url={previewUrl} type={mediaType} />}
      pinyinPrefixOf={assetPinyinPrefix}
      onSaveMaterial={save}
    >
      <SaveTargetPicker
        categories={mediaCategories}
        folderStore={assetFolderStore}
        target={target}
        onChange={setTarget}
      />
    </SaveDialog>
  );
}

/** For a picture, a film or a sound. It starts anew at each opening, and when its defaults change. */
export function SaveAssetModal(props: SaveAssetModalProps) {
  const { isOpen, initialName, mediaType, initialCategory, recipe } = props;
  // Joined to a string so that the key compares by value: the name "a" and type "image" alone give
  // "a,image,,". When one of them changes, typed text and chosen place are dropped.
  const defaults = [initialName, mediaType, initialCategory, recipe?.defaultMode].join();
  return isOpen && <MediaDialog key={defaults} {...props} />;
}
