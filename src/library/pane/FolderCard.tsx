/*
 * Shows one library folder as a card and turns gestures on it into pane actions. The card reads
 * the registry, layout and selection from the pane on every render; its only own state is whether
 * something is dragged over it. Menu entries that need a further choice go up through `onAsk`,
 * whose owner opens the dialog, while delete runs from here behind its own confirmation. Dropping
 * an item hands its id to `fileDroppedItem`, which files it in this folder.
 */
import { Folder, FolderInput, FolderOpen, Image, Pencil, Send, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { MoreMenu } from '@/kit/overlays/MoreMenu';
import { childFolders } from '@/storage/library/folders/folderTree';
import type { LibraryFolderDef } from '@/storage/library/folders/records';
import { Card, CardBadge } from './Card';
import { coverCandidates, fileDroppedItem, handleDeleteFolder, handleSendFolder } from './folderActions';
import type { FolderDialog } from './LibraryFolderDialogs';
import { allCategories } from './listing';
import { MediaTile } from './MediaTile';
import { itemDragType } from './records';
import { toggleSelectFolder } from './selection';
import type { Pane } from './usePane';

interface FolderCardProps {
  pane: Pane;
  folder: LibraryFolderDef;
  onAsk(dialog: FolderDialog): void;
}

function FolderMenu({ pane, folder, onAsk }: FolderCardProps) {
  // The picker lists the same `coverCandidates`, so with none of them it would open empty; a toast
  // explains that instead.
  function handleOpenCoverPicker() {
    if (coverCandidates(pane, folder.id).length > 0) onAsk({ kind: 'cover', folder });
    else toast.error('文件夹为空，暂无法设置封面');
  }
  return (
    <MoreMenu
      size="sm"
      label="更多"
      align="start"
      items={[
        { key: 'cover', label: '修改封面', icon: <Image />, onSelect: handleOpenCoverPicker },
        {
          key: 'rename',
          label: '重命名',
          icon: <Pencil />,
          onSelect: () => onAsk({ kind: 'rename', folder }),
        },
        {
          key: 'move',
          label: '移动到…',
          icon: <FolderInput />,
          onSelect: () => onAsk({ kind: 'move', folder }),
        },
        {
          key: 'delete',
          label: '删除',
          icon: <Trash2 />,
          danger: true,
          onSelect: () => handleDeleteFolder(pane, folder),
        },
      ]}
    />
  );
}

/** Without a chosen cover, it shows its first member that has a picture. */
export function FolderCard(props: FolderCardProps) {
  const { pane, folder } = props;
  const { layout, isBatch, selection, view } = pane;
  const [isDraggedOver, setDraggedOver] = useState(false);
  // Counts direct children only, so a folder nested two levels down adds nothing to the note.
  const subfolders = childFolders(pane.registry.folders, folder.id).length;
  const candidates = coverCandidates(pane, folder.id);
  // The chosen cover counts only while it is still among the candidates. If that item has left the
  // folder or has no picture, the first candidate stands in; with no candidates, `cover` is
  // undefined and the card shows a folder icon.
  const cover = (candidates.find(({ item }) => item.id === folder.coverAssetId) ?? candidates[0])?.cover;
  const category = pane.registry.categoryLabelById(folder.categoryId);
  const open = () => pane.openFolder(folder.id);
  // Built here but added to the actions only when the pane has `onSendFolderItems`; otherwise the
  // card offers just opening.
  const send = { label: '发送到画布', Icon: Send, run: () => handleSendFolder(pane, folder.id) };
  return (
    <Card
      name={folder.name}
      context={{
        layout,
        isBatch,
        isSelected: selection.folderIds.includes(folder.id),
        onSelect: () => pane.select(toggleSelectFolder(selection, folder.id)),
      }}
      face={cover ? <MediaTile {...cover} /> : <Folder size={layout === 'grid' ? 32 : 18} />}
      badges={
        view.category === allCategories &&
        !view.folderId && <CardBadge title={`所属分类：${category}`}>{category}</CardBadge>
      }
      note={
        <>
          <Folder size={11} />
          {pane.membersOf(folder.id).length} 项{subfolders > 0 && ` · ${subfolders} 个文件夹`}
        </>
      }
      actions={[
        { label: '打开文件夹', Icon: FolderOpen, run: open },
        ...(pane.onSendFolderItems ? [send] : []),
      ]}
      menu={<FolderMenu {...props} />}
      onOpen={open}
      data-folder
      data-dragged-over={isDraggedOver}
      onDragOver={event => {
        // The browser refuses a drop unless dragover is cancelled, and `onDrop` would then not
        // fire.
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
        // Dragover repeats while the pointer stays, so the mark is set again if it was lost.
        // Moving onto a child of the card also fires dragleave, which is why that handler keeps
        // the mark while the new target lies inside.
        setDraggedOver(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) =>
        setDraggedOver(currentTarget.contains(relatedTarget as Node))
      }
      onDrop={event => {
        // Stops the browser from handling the dropped data itself, such as opening it.
        event.preventDefault();
        // A drop is not followed by dragleave, so the mark must be cleared here.
        setDraggedOver(false);
        const { dataTransfer } = event;
        // `getData` gives an empty string for a type the drag does not carry, so `||` moves on to
        // the plain text. That text may be anything, and `fileDroppedItem` ignores it unless it is
        // the id of an item in this pane.
        fileDroppedItem(
          pane,
          dataTransfer.getData(itemDragType) || dataTransfer.getData('text/plain'),
          folder,
        );
      }}
    />
  );
}
