import { Boxes, Pencil, Trash2 } from 'lucide-react';
import { dragTypes } from '@/canvas/view/import/dragTypes';
import { AssetImageThumb } from '@/canvas/view/mentions/thumbs';
import { Chip } from '@/kit/controls/Chip';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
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
      <MoreMenu
        size="sm"
        className={styles.more}
        zIndex={zLayers.MENU}
        items={[
          { key: 'edit', label: '编辑信息', icon: <Pencil />, onSelect: onEdit },
          { key: 'delete', label: '删除', icon: <Trash2 />, danger: true, onSelect: onDelete },
        ]}
      />
      {tags.length > 0 && (
        <div className="cx-wrap cx-near">
          {tags.map(tag => (
            <Chip key={tag}>{tag}</Chip>
          ))}
        </div>
      )}
    </li>
  );
}
