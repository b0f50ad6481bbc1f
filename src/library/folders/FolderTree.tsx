import { ChevronRight, Folder } from 'lucide-react';
import type { SyntheticEvent } from 'react';
import { buildFolderTreeRows, type FolderRow, visibleFolderRows } from '@/storage/library/folders/folderTree';
import type { LibraryFolderDef } from '@/storage/library/folders/records';
import frame from '../window/window.module.css';
import styles from './folders.module.css';
import type { RegistrySnapshot } from './registry';
import type { ExpandedFolders } from './useExpandedFolders';

/** For each category that has folders, the rows that are not folded away. */
export const shownFolderTrees = (registry: RegistrySnapshot, expanded: ExpandedFolders) =>
  buildFolderTreeRows(registry.folders).map(({ categoryId, rows }) => ({
    categoryId,
    label: registry.categoryLabelById(categoryId),
    rows: visibleFolderRows(rows, expanded.ids),
  }));

export function FolderTreeLabel({ row, expanded }: { row: FolderRow; expanded: ExpandedFolders }) {
  const isExpanded = expanded.ids.has(row.folder.id);
  function toggle(event: SyntheticEvent) {
    event.preventDefault();
    event.stopPropagation();
    expanded.toggle(row.folder.id);
  }
  return (
    <span className={styles.label} style={{ paddingLeft: 16 * row.depth }}>
      {row.hasChildren ? (
        // biome-ignore lint/a11y/useSemanticElements: it stands inside its row's button.
        <span
          role="button"
          tabIndex={0}
          className={styles.caret}
          aria-label={isExpanded ? '收起' : '展开'}
          aria-expanded={isExpanded}
          onClick={toggle}
          onKeyDown={event => (event.key === 'Enter' || event.key === ' ') && toggle(event)}
        >
          <ChevronRight size={13} />
        </span>
      ) : (
        <span className={styles.caret} />
      )}
      <Folder size={14} />
      <span className={styles.name}>{row.folder.name}</span>
    </span>
  );
}

interface FolderChoice {
  expanded: ExpandedFolders;
  currentId?: string;
  /** Every row's tooltip, in place of its name. */
  title?: string;
  canChoose?(folder: LibraryFolderDef): boolean;
  onChoose(folder: LibraryFolderDef): void;
}

export function FolderRows({ rows, ...choice }: FolderChoice & { rows: readonly FolderRow[] }) {
  const { expanded, currentId, title, canChoose = () => true, onChoose } = choice;
  return rows.map(row => (
    <button
      key={row.folder.id}
      type="button"
      className={frame.entry}
      title={title ?? row.folder.name}
      aria-label={row.folder.name}
      aria-current={row.folder.id === currentId}
      // Its caret must still work.
      aria-disabled={!canChoose(row.folder)}
      onClick={() => canChoose(row.folder) && onChoose(row.folder)}
    >
      <FolderTreeLabel row={row} expanded={expanded} />
    </button>
  ));
}

/** Every category's folders under its name. */
export function FolderTrees({ registry, ...choice }: FolderChoice & { registry: RegistrySnapshot }) {
  return shownFolderTrees(registry, choice.expanded).map(({ categoryId, label, rows }) => (
    <div key={categoryId}>
      <h4 className={frame.heading}>{label}</h4>
      <FolderRows rows={rows} {...choice} />
    </div>
  ));
}
