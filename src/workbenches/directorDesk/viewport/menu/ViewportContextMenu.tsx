/*
 * Shows the menu that the context menu's store holds, with items for an object or for empty
 * ground. Choosing to rename copies the menu's position and object into local state, and the name
 * field then takes the menu's place until it closes.
 */
import { Pencil, Trash2, UserPlus, Video } from 'lucide-react';
import { useEffect, useState } from 'react';
import { PointerMenu } from '@/kit/overlays/PointerMenu';
import { director, useDirectorStore } from '../../store/director';
import { getViewportCameraSnapshot } from '../view/shownView';
import { type ContextMenuTarget, useViewportContextMenu, viewportContextMenu } from './contextMenuStore';
import { RenameField } from './RenameField';

/**
 * The ground point has no height, so (2, -3) becomes the position [2, 0, -3]. A press on the sky
 * passes undefined and leaves the place to the store.
 */
const blankItems = ({ groundPoint }: Extract<ContextMenuTarget, { kind: 'blank' }>) => [
  {
    key: 'character',
    label: '新建角色',
    icon: <UserPlus />,
    onSelect: () =>
      void director.addPresetCharacter(
        undefined,
        groundPoint ? [groundPoint[0], 0, groundPoint[1]] : undefined,
      ),
  },
  {
    key: 'camera',
    label: '新建机位',
    icon: <Video />,
    // The view is read when the item is chosen, not when the menu opens.
    onSelect: () => void director.addCameraShot(getViewportCameraSnapshot()),
  },
];

const objectItems = (objectId: string, onRename: () => void) => [
  { key: 'rename', label: '重命名', icon: <Pencil />, onSelect: onRename },
  {
    key: 'delete',
    label: '删除',
    icon: <Trash2 />,
    danger: true,
    onSelect: () => director.deleteObjectsByIds([objectId]),
  },
];

/** The context menu of the scene. */
export function ViewportContextMenu() {
  const menu = useViewportContextMenu(state => state.menu);
  const isDirecting = useDirectorStore(({ viewMode }) => viewMode === 'director');
  const [renamed, setRenamed] = useState<{ x: number; y: number; objectId: string }>();
  // The store outlives this component. The cleanup closes the menu on unmounting too, so that no
  // old one appears when the component returns.
  useEffect(() => {
    if (!isDirecting) viewportContextMenu.closeMenu();
    return viewportContextMenu.closeMenu;
  }, [isDirecting]);
  // This comes before the check of the menu, because the field must stay when the store's menu is
  // gone.
  if (renamed) return <RenameField {...renamed} onClose={() => setRenamed(undefined)} />;
  if (!menu) return null;
  const { x, y, target } = menu;
  return (
    <PointerMenu
      at={menu}
      onClose={viewportContextMenu.closeMenu}
      {...(target.kind === 'object'
        ? {
            'aria-label': '对象菜单',
            items: objectItems(target.objectId, () => setRenamed({ x, y, objectId: target.objectId })),
          }
        : { 'aria-label': '视口菜单', items: blankItems(target) })}
    />
  );
}
