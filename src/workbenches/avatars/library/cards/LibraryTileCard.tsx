import { PencilLine, Play, Trash2 } from 'lucide-react';
import { type CSSProperties, type ReactNode, useState } from 'react';
import { MediaPreviewModal } from '@/canvas/view/flow/preview/MediaPreviewModal';
import { classNames } from '@/kit/classNames';
import { RenameField } from '@/kit/controls/RenameField';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { MediaTile } from '@/library/pane/MediaTile';
import { maxNameLength } from '../../names';
import styles from './cards.module.css';
import { DeleteQuestion } from './InlineDeleteConfirm';

interface LibraryTileCardProps {
  cover?: string;
  name: string;
  nameLines?: 1 | 2;
  /** Beside the name: a length. */
  meta?: string;
  badges?: readonly { text: string; title?: string }[];
  playable?: boolean;
  openLabel: string;
  /** What a click on the cover shows, unless it opens something else. */
  preview?: { url: string; isVideo: boolean };
  onOpen?(): void;
  /** The gallery's own, before renaming and deleting. */
  actions: readonly MenuItem[];
  confirmText: string;
  onDelete(): void;
  onRename?(name: string): void;
  nameMax?: number;
  renameLabel?: string;
  selected?: boolean;
  style?: CSSProperties;
  /** Under the name, but not while that is changed or the card asks. */
  children?: ReactNode;
}

/** A digital human, a portrait or a film in a gallery. */
export function LibraryTileCard({
  cover,
  name,
  nameLines = 1,
  meta,
  badges = [],
  playable = false,
  openLabel,
  preview,
  onOpen,
  actions,
  confirmText,
  onDelete,
  onRename,
  nameMax = maxNameLength,
  renameLabel = '名字',
  selected,
  style,
  children,
}: LibraryTileCardProps) {
  const [doing, setDoing] = useState<'rename' | 'delete' | 'preview'>();
  const stop = () => setDoing(undefined);
  const rename: MenuItem = {
    key: 'rename',
    label: '重命名',
    icon: <PencilLine />,
    onSelect: () => setDoing('rename'),
  };
  return (
    <article className={classNames(styles.card, selected && styles.selected)} style={style}>
      <button
        type="button"
        className={styles.cover}
        aria-label={openLabel}
        title={nameLines === 2 ? name : undefined}
        onClick={onOpen ?? (() => setDoing('preview'))}
      >
        {cover && <MediaTile isPublic type="image" url={cover} />}
        {playable && <Play className={styles.play} aria-hidden />}
        {badges.length > 0 && (
          <span className={styles.badges}>
            {badges.map(({ text, title }) => (
              <small key={text} title={title}>
                {text}
              </small>
            ))}
          </span>
        )}
      </button>
      <div className={styles.menu}>
        <MoreMenu
          opensOnHover
          size="sm"
          items={[
            ...actions,
            ...(onRename ? [rename] : []),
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
        {doing === 'rename' && onRename ? (
          <RenameField
            name={name}
            maxLength={nameMax}
            aria-label={renameLabel}
            onRename={onRename}
            onClose={stop}
          />
        ) : (
          <span className={styles.named}>
            <strong data-lines={nameLines} title={name}>
              {name}
            </strong>
            {meta && <small>{meta}</small>}
          </span>
        )}
        {doing === 'delete' && (
          <DeleteQuestion
            question={confirmText}
            onCancel={stop}
            onConfirm={() => {
              stop();
              onDelete();
            }}
          />
        )}
        {!doing && children}
      </footer>
      {preview && doing === 'preview' && <MediaPreviewModal {...preview} onClose={stop} />}
    </article>
  );
}
