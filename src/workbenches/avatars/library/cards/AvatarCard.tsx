import { Download, ImagePlus, LibraryBig, PencilLine, Shirt, Trash2 } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { fnv1a } from '@/common/fnv1a';
import { classNames } from '@/kit/classNames';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { RenameField } from '@/kit/controls/RenameField';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { MediaTile } from '@/library/pane/MediaTile';
import { maxNameLength } from '../../names';
import type { AvatarRecord } from '../../records';
import styles from './cards.module.css';
import { DeleteQuestion } from './InlineDeleteConfirm';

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
  selected,
  onOpenDetail,
  onRename,
  onDelete,
  onRestyle,
  onUse,
  useLabel = useThisAvatar,
  ...elsewhere
}: AvatarCardProps) {
  const [doing, setDoing] = useState<'rename' | 'delete'>();
  const { onImport } = elsewhere;
  const stop = () => setDoing(undefined);
  return (
    <article className={classNames(styles.card, selected && styles.selected)} style={coloursOf(id)}>
      <button
        type="button"
        className={styles.cover}
        aria-label={`查看数字人 ${name} 的详情`}
        onClick={onOpenDetail}
      >
        <MediaTile isPublic type="image" url={imageUrl} />
      </button>
      <div className={styles.menu}>
        <MoreMenu
          opensOnHover
          size="sm"
          items={[
            ...avatarMenuItems(elsewhere),
            { key: 'rename', label: '重命名', icon: <PencilLine />, onSelect: () => setDoing('rename') },
            {
              key: 'delete',
              label: '删除',
              icon: <Trash2 />,
              danger: true,
              onSelect: () => setDoing('delete'),
            },
          ]}
        />
      </div>
      <footer className={styles.foot}>
        {doing === 'rename' ? (
          <RenameField
            name={name}
            maxLength={maxNameLength}
            aria-label="数字人名字"
            onRename={onRename}
            onClose={stop}
          />
        ) : (
          <strong title={name}>{name}</strong>
        )}
        {doing === 'delete' && (
          <DeleteQuestion
            question="删除这个数字人？"
            onCancel={stop}
            onConfirm={() => {
              stop();
              onDelete();
            }}
          />
        )}
        {!doing && (onImport || onUse || onRestyle) && (
          <span className={styles.actions}>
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
      </footer>
    </article>
  );
}
