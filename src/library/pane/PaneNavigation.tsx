/*
 * Lists the places to go to: "全部" first, then the pane's categories, each followed by the visible
 * rows of its folder tree. Clicking changes the pane's view, and the current place is marked from
 * that same view. A category is marked only while no folder is open; after that the mark moves to
 * the folder's row. Custom categories also get a button to remove them.
 */
import { Plus, Tag, X } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { FolderRows, shownFolderTrees } from '../folders/FolderTree';
import frame from '../window/window.module.css';
import { handleRemoveCustomCategory } from './folderActions';
import { allCategories } from './listing';
import styles from './pane.module.css';
import type { Pane } from './usePane';

/** The categories, each with its folders. */
export function PaneNavigation({ pane, onNewCategory }: { pane: Pane; onNewCategory(): void }) {
  const { registry, expanded, view } = pane;
  // Depends on `expanded`, so opening or closing a branch changes the rows drawn below.
  const trees = shownFolderTrees(registry, expanded);
  return (
    <nav className={styles.places} aria-label="分类">
      <div className={frame.heading}>
        分类
        <IconButton size="sm" label="新建分类" title="新建分类" onClick={onNewCategory}>
          <Plus size={14} />
        </IconButton>
      </div>
      {[allCategories, ...pane.categories].map(category => {
        // Found only for a custom category, whose `category` is an id and must be shown by name. A
        // built-in one is its own label, so `category` itself is printed, without tag icon or
        // remove button.
        const custom = registry.customCategories.find(({ id }) => id === category);
        return (
          <div key={category}>
            <div className={styles.place}>
              <button
                type="button"
                className={frame.entry}
                title={custom?.name}
                aria-current={category === view.category && !view.folderId}
                onClick={() => pane.openCategory(category)}
              >
                {custom && <Tag />}
                <span>{custom?.name ?? category}</span>
              </button>
              {custom && (
                <IconButton
                  size="sm"
                  label={`删除分类「${custom.name}」`}
                  title="删除自定义分类"
                  className={styles.remove}
                  onClick={() => handleRemoveCustomCategory(pane, custom)}
                >
                  <X size={14} />
                </IconButton>
              )}
            </div>
            <FolderRows
              rows={trees.find(({ categoryId }) => categoryId === category)?.rows ?? []}
              expanded={expanded}
              currentId={view.folderId}
              onChoose={({ id }) => {
                // Rows of other categories are listed too, so choosing a folder has to switch the
                // category as well. `openFolder` gets nothing but the folder's id, and the path
                // bar takes its first entry from `view.category`.
                pane.openCategory(category);
                pane.openFolder(id);
              }}
            />
          </div>
        );
      })}
    </nav>
  );
}
