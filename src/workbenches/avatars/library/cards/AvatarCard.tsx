import { Download, ImagePlus, LibraryBig, Shirt } from 'lucide-react';
import type { CSSProperties } from 'react';
import { fnv1a } from '@/common/fnv1a';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { Tooltip } from '@/kit/overlays/Tooltip';
import type { AvatarRecord } from '../../records';
import styles from './cards.module.css';
import { LibraryTileCard } from './LibraryTileCard';

export const useThisAvatar = '用这个数字人';

interface TakenElsewhere {
  onImport?(): void;
  onSaveToLibrary?(): void;
  onDownload?(): void;
}

interface AvatarCardProps extends TakenElsewhere {
  avatar: AvatarRecord;
  selected: boolean;
  onOpenDetail(): void;
  onRename(name: string): void;
  onDelete(): void;
  onRestyle?(): void;
  onUse?(): void;
  useLabel?: string;
}

/** The ways of a digital human's clip, or portrait, out of the library: those that are there. */
export const avatarMenuItems = ({ onImport, onSaveToLibrary, onDownload }: TakenElsewhere): MenuItem[] =>
  [
    { key: 'import', label: '导入画布', icon: <ImagePlus />, onSelect: onImport },
    { key: 'save', label: '加入资产库', icon: <LibraryBig />, onSelect: onSaveToLibrary },
    { key: 'download', label: '下载', icon: <Download />, onSelect: onDownload },
  ].filter(({ onSelect }) => onSelect);

/** Two colours that a digital human keeps for good. */
function coloursOf(id: string): CSSProperties {
  const hash = fnv1a(id) >>> 0;
  const first = hash % 360;
  return { '--avl-h1': first, '--avl-h2': (first + 40 + ((hash >>> 9) % 70)) % 360 } as CSSProperties;
}

export function AvatarCard({
  avatar: { id, name, imageUrl },
  onOpenDetail,
  onRestyle,
  onUse,
  useLabel = useThisAvatar,
  ...card
}: AvatarCardProps) {
  const { onImport } = card;
  return (
    <LibraryTileCard
      {...card}
      cover={imageUrl}
      name={name}
      style={coloursOf(id)}
      openLabel={`查看数字人 ${name} 的详情`}
      onOpen={onOpenDetail}
      actions={avatarMenuItems(card)}
      confirmText="删除这个数字人？"
      renameLabel="数字人名字"
    >
      {(onImport || onUse || onRestyle) && (
        <span className={`cx-row cx-near ${styles.actions}`}>
          {onImport && (
            <Tooltip content="导入画布">
              <IconButton size="sm" label="导入画布" onClick={onImport}>
                <ImagePlus />
              </IconButton>
            </Tooltip>
          )}
          {onRestyle && (
            <Tooltip content="换造型">
              <IconButton size="sm" label="换造型" onClick={onRestyle}>
                <Shirt />
              </IconButton>
            </Tooltip>
          )}
          {onUse && (
            <Button size="sm" onClick={onUse}>
              {useLabel}
            </Button>
          )}
        </span>
      )}
    </LibraryTileCard>
  );
}
