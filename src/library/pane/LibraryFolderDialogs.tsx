/*
 * Draws the one folder or category dialog that the pane has asked for. `LibraryPane` holds the
 * request as a `FolderDialog`, and its `kind` picks the form here. A confirmed form changes the
 * registry and then calls `onClose`, which drops the request and unmounts the dialog. Creating can
 * be refused, and the dialog then stays open so that the name can be corrected or given up.
 */
import { Chip } from '@/kit/controls/Chip';
import { Field } from '@/kit/controls/Field';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { CUSTOM_CATEGORY_NAME_MAX, defaultLibraryCategory } from '@/storage/library/categories';
import { canMoveFolder } from '@/storage/library/folders/folderTree';
import type { LibraryFolderDef } from '@/storage/library/folders/records';
import { FolderTrees } from '../folders/FolderTree';
import folderStyles from '../folders/folders.module.css';
import { NameDialog } from '../folders/NameDialog';
import { addCustomCategory } from '../folders/registry';
import form from '../form.module.css';
import { coverCandidates, handleCreateFolder } from './folderActions';
import { allCategories } from './listing';
import { MediaTile } from './MediaTile';
import type { Pane } from './usePane';

/**
 * The kinds that act on an existing folder carry it along, so the compiler allows `dialog.folder`
 * only in those cases. The folder is the record as it was when the dialog was asked for.
 */
export type FolderDialog =
  | { kind: 'newCategory' }
  | { kind: 'newFolder' }
  | { kind: 'rename' | 'cover' | 'move'; folder: LibraryFolderDef };

interface DialogProps {
  pane: Pane;
  onClose(): void;
}

/**
 * Shared by creating and renaming, so both keep to the same limit of 20.
 */
const folderName = { label: '文件夹名称', placeholder: '请输入文件夹名称', maxLength: 20 };

/**
 * Offers the same candidates from which `FolderCard` picks its picture. Only a stored
 * `coverAssetId` is marked as pressed; when the card merely falls back to its first candidate,
 * none is.
 */
function CoverPicker({ pane, folder, onClose }: DialogProps & { folder: LibraryFolderDef }) {
  function handlePickCover(itemId: string) {
    pane.registry.change(store => store.setFolderCover(folder.id, itemId));
    onClose();
    toast.success('已设置封面');
  }
  return (
    <Modal open sub width={640} title={`修改封面 · ${folder.name}`} onClose={onClose}>
      <div className={folderStyles.covers}>
        {coverCandidates(pane, folder.id).map(({ item: { id, name }, cover }) => (
          <button
            key={id}
            type="button"
            title={name || '未命名'}
            aria-pressed={id === folder.coverAssetId}
            onClick={() => handlePickCover(id)}
          >
            <MediaTile {...cover} />
          </button>
        ))}
      </div>
    </Modal>
  );
}

/**
 * Moves as soon as a target is clicked, with no confirm step. A category chip puts the folder at
 * the top level of that category, and a folder row puts it inside that folder.
 */
function MovePicker({ pane, folder, onClose }: DialogProps & { folder: LibraryFolderDef }) {
  const { registry } = pane;
  // A chip calls this with null and the category, a row with the new parent's id alone.
  // `categoryId` is thus given only when there is no parent.
  function handleMoveFolderTo(parentId: string | null, categoryId?: string) {
    registry.change(store => store.moveFolder(folder.id, parentId, categoryId));
    onClose();
    toast.success('已移动');
  }
  // `canMoveFolder` decides which rows can be chosen, judged against the current folder list. The
  // chips have no such check.
  return (
    <Modal open sub width={420} title={`移动到 · ${folder.name}`} onClose={onClose}>
      <div className={form.form}>
        <Field label="分类" isGroup>
          <div className={form.chips}>
            {pane.categories.map(id => (
              <Chip key={id} onSelect={() => handleMoveFolderTo(null, id)}>
                {registry.categoryLabelById(id)}
              </Chip>
            ))}
          </div>
        </Field>
        <Field label="文件夹" isGroup>
          <FolderTrees
            registry={registry}
            expanded={pane.expanded}
            canChoose={({ id }) => canMoveFolder(registry.folders, folder.id, id)}
            onChoose={({ id }) => handleMoveFolderTo(id)}
          />
        </Field>
      </div>
    </Modal>
  );
}

export function LibraryFolderDialogs({ dialog, pane, onClose }: DialogProps & { dialog: FolderDialog }) {
  const { registry, view } = pane;
  switch (dialog.kind) {
    case 'newCategory':
      return (
        <NameDialog
          title="新建分类"
          label="分类名称"
          placeholder="请输入分类名称"
          maxLength={CUSTOM_CATEGORY_NAME_MAX}
          onClose={onClose}
          onConfirm={name => {
            // Without an id the category was not added, so the dialog stays open with the name
            // still in it. Otherwise the view goes to the new category before the dialog closes.
            const id = addCustomCategory(registry, name);
            if (!id) return;
            pane.openCategory(id);
            onClose();
          }}
        />
      );
    case 'newFolder': {
      // "全部" is a view across categories and not one a folder can belong to, so the default
      // category is used there. Inside an open folder this is only a fallback:
      // `handleCreateFolder` prefers the parent's category.
      const category = view.category === allCategories ? defaultLibraryCategory : view.category;
      return (
        <NameDialog
          {...folderName}
          title="新建文件夹"
          onClose={onClose}
          onConfirm={name => handleCreateFolder(pane, name, category, view.folderId) && onClose()}
        />
      );
    }
    case 'rename':
      return (
        <NameDialog
          {...folderName}
          title="重命名"
          initialValue={dialog.folder.name}
          onClose={onClose}
          onConfirm={name => {
            // Only the id is taken from the requested folder, so the rename reaches the store's
            // record and not the copy held by the dialog.
            registry.change(store => store.renameFolder(dialog.folder.id, name));
            onClose();
          }}
        />
      );
    case 'cover':
      return <CoverPicker pane={pane} folder={dialog.folder} onClose={onClose} />;
    case 'move':
      return <MovePicker pane={pane} folder={dialog.folder} onClose={onClose} />;
  }
}
