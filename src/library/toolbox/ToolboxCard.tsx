import { Boxes, Ellipsis, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { dragTypes } from '@/canvas/view/import/dragTypes';
import { AssetImageThumb } from '@/canvas/view/mentions/thumbs';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';
import type { ToolboxRecord } from '@/storage/collections/toolboxStore';
import styles from './toolbox.module.css';

interface ToolboxCardProps {
  toolbox: ToolboxRecord;
  onUse(): void;
  onEdit(): void;
  onDelete(): void;
}

export function ToolboxCard({
  toolbox: { id, name, coverUrl, tags },
  onUse,
  onEdit,
  onDelete,
}: ToolboxCardProps) {
  const [more, setMore] = useState<HTMLElement | null>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  return (
    <li className={styles.card} aria-label={name}>
      <button
        type="button"
        className={styles.pick}
        title="拖到画布，或点击放到画面中央"
        draggable
        onDragStart={({ dataTransfer }) => {
          dataTransfer.setData(dragTypes.toolbox, id);
          dataTransfer.effectAllowed = 'copy';
        }}
        onClick={onUse}
      >
        {coverUrl ? <AssetImageThumb url={coverUrl} /> : <Boxes />}
        <span className={styles.name}>{name}</span>
      </button>
      <IconButton
        ref={setMore}
        label="更多操作"
        size="sm"
        className={styles.more}
        aria-expanded={isMenuOpen}
        onClick={() => setMenuOpen(!isMenuOpen)}
      >
        <Ellipsis />
      </IconButton>
      <DropdownMenu
        open={isMenuOpen}
        onClose={() => setMenuOpen(false)}
        anchorEl={more}
        align="end"
        zIndex={zLayers.MENU}
        items={[
          { key: 'edit', label: '编辑信息', icon: <Pencil />, onSelect: onEdit },
          { key: 'delete', label: '删除', icon: <Trash2 />, danger: true, onSelect: onDelete },
        ]}
      />
      {tags.length > 0 && (
        <div className={styles.tags}>
          {tags.map(tag => (
            <Chip key={tag}>{tag}</Chip>
          ))}
        </div>
      )}
    </li>
  );
}
