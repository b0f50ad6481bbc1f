import { RotateCcw } from 'lucide-react';
import { formatTimeSinceDeletion } from '@/common/relativeTime';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import type { DirectorRecycleEntry } from '../../records';
import { director, useDirectorStore } from '../../store/director';
import { ObjectRowIcon } from '../tree/ObjectTree';
import styles from './toolbar.module.css';

export function recycleEntryTitle({ objects }: DirectorRecycleEntry): string {
  const [first] = objects;
  if (!first) return '已删除项';
  return objects.length === 1 ? first.name : `${first.name} 等 ${objects.length} 项`;
}

function iconOf({ objects: [first] }: DirectorRecycleEntry) {
  if (first?.kind === 'camera') return 'camera';
  return first?.kind === 'character' ? 'character' : 'geometry';
}

/** Lists the things that were deleted in this scene, newest first. */
export function RecycleBinPanel({ onClose }: { onClose(): void }) {
  const entries = useDirectorStore(desk => desk.project.recycleBin);
  const now = Date.now();
  return (
    <>
      <header className="cx-ends">
        <h3>回收站</h3>
        {entries.length > 0 && (
          <Button size="sm" variant="secondary" onClick={director.clearRecycleBin}>
            清空
          </Button>
        )}
      </header>
      {entries.length === 0 && <EmptyState size="sm" title="回收站是空的" />}
      <ul className={styles.bin}>
        {entries.toReversed().map(entry => {
          const title = recycleEntryTitle(entry);
          return (
            <li key={entry.id}>
              <ObjectRowIcon icon={iconOf(entry)} />
              <span title={title}>{title}</span>
              <small>{formatTimeSinceDeletion(entry.deletedAt, now)}</small>
              <Button
                size="sm"
                variant="secondary"
                aria-label={`找回 ${title}`}
                iconLeft={<RotateCcw />}
                onClick={() => {
                  director.restoreRecycleEntry(entry.id);
                  onClose();
                }}
              >
                找回
              </Button>
            </li>
          );
        })}
      </ul>
    </>
  );
}
