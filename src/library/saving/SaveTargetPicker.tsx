/*
 * Lets the user choose one place for an item: a built-in category, a custom one, or a folder. The
 * choice itself belongs to the owner and comes back in as `target`, so chips and folder tree
 * always mark the same single place. A new category can be made on the spot; it is written to the
 * folder store's registry and chosen at once.
 */
import { Folder, Plus, Tag } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { Field } from '@/kit/controls/Field';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { CUSTOM_CATEGORY_NAME_MAX } from '@/storage/library/categories';
import type { LibraryFolderRegistry } from '@/storage/library/folders/folderRegistry';
import { FolderTrees } from '../folders/FolderTree';
import { addCustomCategory, useLibraryRegistry } from '../folders/registry';
import { useExpandedFolders } from '../folders/useExpandedFolders';
import form from '../form.module.css';
import { isSameSaveTarget, type SaveTarget } from './records';
import styles from './saving.module.css';

function NewCategoryField({ onConfirm, onCancel }: { onConfirm(name: string): void; onCancel(): void }) {
  const [text, setText] = useState('');
  // Enter and the button both hand on this trimmed name, and neither accepts a blank one.
  const name = text.trim();
  function takeKey(event: KeyboardEvent) {
    // Enter and Escape can also belong to an input method that is still composing a word. Those
    // presses pass through, so picking a candidate neither creates a category nor closes the
    // field.
    if (isComposingKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    // Neither key is meant for the dialog.
    event.preventDefault();
    // If Enter went further up it could confirm the whole save, and Escape could close the modal,
    // when only the small field is meant.
    event.stopPropagation();
    // Enter on a blank name has no effect, but it is still held back from the dialog.
    if (event.key === 'Escape') onCancel();
    else if (name) onConfirm(name);
  }
  return (
    <div className={styles.newName}>
      <TextField
        autoFocus
        aria-label="新分类名称"
        placeholder="请输入分类名称"
        maxLength={CUSTOM_CATEGORY_NAME_MAX}
        value={text}
        onChange={setText}
        onKeyDown={takeKey}
      />
      <Button size="sm" variant="primary" disabled={!name} onClick={() => onConfirm(name)}>
        确定
      </Button>
      <Button size="sm" variant="ghost" onClick={onCancel}>
        取消
      </Button>
    </div>
  );
}

interface SaveTargetPickerProps {
  categories: readonly string[];
  /**
   * Categories and folders come from this store, so media and recipes, which pass different
   * stores, each see their own.
   */
  folderStore: LibraryFolderRegistry;
  target: SaveTarget;
  onChange(target: SaveTarget): void;
}

export function SaveTargetPicker({ categories, folderStore, target, onChange }: SaveTargetPickerProps) {
  const registry = useLibraryRegistry(folderStore);
  const expanded = useExpandedFolders();
  // While naming, the button that opens the field is hidden, so there is one field at most.
  const [isNaming, setNaming] = useState(false);
  const { customCategories, folders } = registry;
  // Gives a chip its mark and its click handler. The offered targets are new objects at each
  // render, so comparing them by identity would never mark one; `isSameSaveTarget` does the
  // comparison.
  const choice = (offered: SaveTarget) => ({
    selected: isSameSaveTarget(offered, target),
    onSelect: () => onChange(offered),
  });

  function create(name: string) {
    // Without an id the method stops: the field stays open with its text, and the present choice
    // is kept.
    const id = addCustomCategory(registry, name);
    if (!id) return;
    setNaming(false);
    // Chooses the new category directly, so the user does not have to look for its chip.
    onChange({ kind: 'custom', id });
  }

  // Only a target of kind `folder` marks anything in the tree, so choosing a chip clears the mark
  // there. The tree appears once there are folders, and the legend of icons once there is a folder
  // or a custom category.
  return (
    <Field label="保存到" isGroup>
      <div className={form.chips}>
        {categories.map(id => (
          <Chip key={id} {...choice({ kind: 'category', id })}>
            {id}
          </Chip>
        ))}
        {customCategories.map(({ id, name }) => (
          <span key={id} title="自定义分类">
            <Chip {...choice({ kind: 'custom', id })}>
              <Tag size={12} />
              {name}
            </Chip>
          </span>
        ))}
        {!isNaming && (
          <button type="button" className={styles.newCategory} onClick={() => setNaming(true)}>
            <Plus size={12} />
            新建分类
          </button>
        )}
      </div>
      {isNaming && <NewCategoryField onConfirm={create} onCancel={() => setNaming(false)} />}
      {folders.length > 0 && (
        <div className={styles.trees}>
          <FolderTrees
            registry={registry}
            expanded={expanded}
            title="文件夹"
            currentId={target.kind === 'folder' ? target.id : undefined}
            onChoose={({ id }) => onChange({ kind: 'folder', id })}
          />
        </div>
      )}
      {customCategories.length + folders.length > 0 && (
        <div className={form.chips}>
          <span className={form.note}>
            <Tag size={11} />
            自定义分类
          </span>
          <span className={form.note}>
            <Folder size={11} />
            文件夹
          </span>
        </div>
      )}
    </Field>
  );
}
