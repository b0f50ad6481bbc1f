import { FolderOpen, ImagePlus, Images, Upload, UserRound, X } from 'lucide-react';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { MediaTile } from '@/library/pane/MediaTile';
import type { PickerMode } from '@/library/picking/MediaPickerDialog';
import styles from './dialog.module.css';

interface ReferenceFieldProps {
  refUrl: string | undefined;
  /** A reference is on its way to where models can read it. */
  isBusy: boolean;
  canUpload: boolean;
  hasCanvas: boolean;
  onPreview(url: string): void;
  onRemove(): void;
  onUpload(file: File): void;
  onPick(mode: PickerMode): void;
}

/** The picture of the person that the portraits are to show. */
export function ReferenceField(props: ReferenceFieldProps) {
  const { refUrl, isBusy, canUpload, hasCanvas, onPreview, onRemove, onUpload, onPick } = props;
  const { button, popover } = usePopoverButton('menu');

  if (refUrl) {
    return (
      <span className={styles.reference}>
        <button
          type="button"
          aria-label="放大预览参考图"
          title="放大预览参考图"
          onClick={() => onPreview(refUrl)}
        >
          <MediaTile isPublic type="image" url={refUrl} />
        </button>
        <IconButton size="sm" label="移除参考图" title="移除参考图" onClick={onRemove}>
          <X size={12} />
        </IconButton>
      </span>
    );
  }
  return (
    <>
      <Button
        {...button}
        variant="secondary"
        size="sm"
        className={styles.addReference}
        iconLeft={<ImagePlus />}
        aria-label="添加参考图"
        loading={isBusy}
        disabled={isBusy}
      >
        参考图
      </Button>
      <DropdownMenu
        {...popover}
        items={[
          {
            key: 'local',
            label: canUpload ? '本地上传' : '本地上传（未配置上传，暂不可用）',
            icon: <Upload />,
            disabled: !canUpload,
            onSelect: () => chooseFiles('image/*', ([file]) => onUpload(file)),
          },
          {
            key: 'library',
            label: '从资产库选',
            icon: <FolderOpen />,
            onSelect: () => onPick('library'),
          },
          {
            key: 'canvas',
            label: hasCanvas ? '从画布选' : '从画布选（当前入口没有画布）',
            icon: <Images />,
            disabled: !hasCanvas,
            onSelect: () => onPick('canvas'),
          },
          { key: 'images', label: '数字人形象', icon: <UserRound />, onSelect: () => onPick('images') },
        ]}
      />
    </>
  );
}
