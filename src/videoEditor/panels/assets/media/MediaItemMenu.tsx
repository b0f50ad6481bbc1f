/*
 * Wraps a media item in an area whose context menu renames or deletes it. Renaming concerns this
 * one item and goes through a dialog to the media manager. Deleting may take in the whole
 * selection and is left to `onRemove`.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { PointerMenu, usePointerMenu } from '@/kit/overlays/PointerMenu';
import { useEditor } from '../../../core/hooks/useEditor';
import type { MediaAsset } from '../../../model/media';
import { useSelectableList } from '../../../ui/selection/SelectableList';
import styles from './media.module.css';
import { RenameDialog } from './RenameDialog';

interface MediaItemMenuProps {
  item: MediaAsset;
  onRemove: (ids: string[]) => void;
  children: ReactNode;
}

export function MediaItemMenu({ item, onRemove, children }: MediaItemMenuProps) {
  const { media, project } = useEditor();
  const { selectedIds, isSelected } = useSelectableList();
  // `open` belongs on the area that is clicked, while the remaining props drive the menu itself.
  const { open, ...menu } = usePointerMenu();
  const [isRenaming, setRenaming] = useState(false);
  // With a, b and c selected, the menu on b deletes all three, but the menu on an unselected d
  // deletes only d and leaves the selection out of it.
  const ids = isSelected(item.id) ? [...selectedIds] : [item.id];

  function rename(name: string) {
    // The project is looked up when the name is confirmed, so the change goes to the one that is
    // active then.
    media.renameMediaAsset({ projectId: project.getActive().metadata.id, id: item.id, name });
    setRenaming(false);
  }

  return (
    <>
      <div role="none" className={styles.menuArea} onContextMenu={open}>
        {children}
      </div>
      <PointerMenu
        {...menu}
        items={[
          { key: 'rename', label: '重命名', icon: <Pencil />, onSelect: () => setRenaming(true) },
          {
            key: 'delete',
            label: ids.length > 1 ? `删除 ${ids.length} 项素材` : '删除',
            icon: <Trash2 />,
            danger: true,
            // Gets the same ids that the label counted in this render.
            onSelect: () => onRemove(ids),
          },
        ]}
      />
      <RenameDialog
        title="重命名素材"
        projectName={item.name}
        isOpen={isRenaming}
        onOpenChange={setRenaming}
        onConfirm={rename}
      />
    </>
  );
}
