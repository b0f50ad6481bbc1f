import { ArrowDownUp, ListPlus, X } from 'lucide-react';
import type { Ref } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import {
  clearBackupPool,
  handleAddAllBackup,
  handleReplaceAllBackup,
  promoteBackupItem,
} from '../../references/pool/actions';
import type { ConsoleReferenceItem } from '../../references/records';
import { useReferences } from '../../references/store';
import styles from './shelf.module.css';
import { ThumbList } from './ThumbList';

const promotionLabel = (item: ConsoleReferenceItem) => `${item.displayName} · 点击提升入选中区`;

const named = (label: string) => ({ label, title: label });

/** The references that were set aside, or found no slot. */
export function BackupPoolPanel({ ref }: { ref?: Ref<HTMLElement> }) {
  const items = useReferences(references => references.backupItems);
  const canAdd = useReferences(references => references.backupAddPlan.addedIds.length > 0);
  if (items.length === 0) return null;
  return (
    <section ref={ref} className={styles.pool} aria-label="备选池">
      <h3 title="不参与本次生成，点击缩略图提升入选中区">备选</h3>
      <ThumbList
        items={items}
        size={36}
        dragKind="backup"
        labelOf={promotionLabel}
        onPick={promoteBackupItem}
      />
      <div className={styles.actions}>
        <IconButton size="sm" {...named('全部加入选中区')} disabled={!canAdd} onClick={handleAddAllBackup}>
          <ListPlus />
        </IconButton>
        <IconButton size="sm" {...named('与选中区互换')} onClick={handleReplaceAllBackup}>
          <ArrowDownUp />
        </IconButton>
        <IconButton size="sm" {...named('清空备选池')} onClick={clearBackupPool}>
          <X />
        </IconButton>
      </div>
    </section>
  );
}
