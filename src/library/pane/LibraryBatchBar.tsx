/*
 * Replaces the toolbar while several things are being selected, and offers select all, move,
 * export and delete on that selection. The selection lives in the pane; the bar itself keeps only
 * the menu's open state and the button it hangs on. The move menu is rebuilt on each render from
 * the registry, so new categories and expanded folders show up while it is open. Moves go through
 * `batchActions`, which report success as a boolean, and that decides whether the menu closes.
 */
import { Download, FolderInput, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { FolderTreeLabel, shownFolderTrees } from '../folders/FolderTree';
import { deleteSelected, moveToCategory, moveToFolder } from './batchActions';
import styles from './pane.module.css';
import { allSelected, batchLimit, selectedTotal, toggleSelectAll } from './selection';
import type { Pane } from './usePane';

/** The menu stays open until a move has succeeded. */
function moveTargets(pane: Pane, close: () => void): MenuItem[] {
  const { registry, expanded } = pane;
  // Makes a menu entry from a key, a label and a move. `keepOpen` stops the choice itself from
  // closing the menu, which leaves that to `onSelect`.
  const target = (key: string, label: MenuItem['label'], move: () => Promise<boolean>): MenuItem => ({
    key,
    label,
    keepOpen: true,
    // A move that answers false, for instance because no item is selected, skips `close`, so
    // another target can be picked straight away.
    onSelect: async () => (await move()) && close(),
  });
  const category = (id: string) => target(id, registry.categoryLabelById(id), () => moveToCategory(pane, id));
  const custom = registry.customCategories.map(({ id }) => category(id));
  // Flattens the trees into one list: a header with the category's label, then its rows. A
  // category with two shown folders gives three entries. The prefix keeps a header's key apart
  // from the folder ids used as keys for the rows.
  const trees = shownFolderTrees(registry, expanded).flatMap(({ categoryId, label, rows }) => [
    { key: `folders-of-${categoryId}`, label, header: true },
    ...rows.map(row =>
      target(row.folder.id, <FolderTreeLabel row={row} expanded={expanded} />, () =>
        moveToFolder(pane, row.folder),
      ),
    ),
  ]);
  const foldersTitle = [
    { key: 'before-folders', separator: true },
    { key: 'folders', label: '文件夹', header: true },
  ];
  // Built-in categories come first, then custom ones, then folders. The separators and the folder
  // heading are added only along with a group that has entries, so no divider is left hanging at
  // the end.
  return [
    ...pane.builtinCategories.map(category),
    ...(custom.length > 0 ? [{ key: 'before-custom', separator: true }, ...custom] : []),
    ...(trees.length > 0 ? [...foldersTitle, ...trees] : []),
  ];
}

/**
 * Offers to clear only when the filtered items are all selected and no folder is. With a folder
 * selected as well, the first test fails and the label goes by the total instead.
 */
function selectAllLabel({ selection, filteredItems }: Pane): string {
  if (allSelected(selection, filteredItems) && selection.folderIds.length === 0) return '取消全选';
  return selectedTotal(selection) > 0 ? `已选 ${selectedTotal(selection)} 项` : '全选';
}

export function LibraryBatchBar({ pane }: { pane: Pane }) {
  // Held in state rather than in a ref object, because the menu needs the element as a prop:
  // setting it renders again with the button in place, where a ref would change unnoticed.
  const [moveButton, setMoveButton] = useState<HTMLElement | null>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);
  const closeMenu = () => setMenuOpen(false);
  // Taken out as a constant so that the check before the export button still holds inside its
  // click handler.
  const { onExportItems } = pane;
  return (
    <div className={styles.bar}>
      <IconButton label="退出批量" title="退出批量" autoFocus onClick={() => pane.setBatch(false)}>
        <X size={16} />
      </IconButton>
      <Button
        size="sm"
        variant="ghost"
        onClick={() => pane.select(toggleSelectAll(pane.selection, pane.filteredItems))}
      >
        {selectAllLabel(pane)}
      </Button>
      <span className={styles.hint} aria-hidden>
        |
      </span>
      <Button
        ref={setMoveButton}
        size="sm"
        variant={isMenuOpen ? 'primary' : 'secondary'}
        iconLeft={<FolderInput size={14} />}
        onClick={() => setMenuOpen(!isMenuOpen)}
      >
        移动分类
      </Button>
      <DropdownMenu
        open={isMenuOpen}
        onClose={closeMenu}
        anchorEl={moveButton}
        minWidth={180}
        className={styles.targets}
        items={moveTargets(pane, closeMenu)}
      />
      {onExportItems && (
        <Button
          size="sm"
          variant="secondary"
          iconLeft={<Download size={14} />}
          onClick={() => onExportItems(pane.selectedItems)}
        >
          导出
        </Button>
      )}
      <Button size="sm" variant="danger" iconLeft={<Trash2 size={14} />} onClick={() => deleteSelected(pane)}>
        删除
      </Button>
      <span className={`${styles.hint} ${styles.right}`}>文件夹仅支持批量删除 · 单次 ≤ {batchLimit}</span>
    </div>
  );
}
