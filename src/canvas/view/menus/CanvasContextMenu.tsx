import { useState } from 'react';
import { createPortal } from 'react-dom';
import { useIsReadonly, useOpenNode } from '@/canvas/model/hooks';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import { menuRows } from './menuRows';
import styles from './menus.module.css';
import { type CanvasMenuState, closeCanvasMenu, useCanvasMenu } from './openMenu';

const names = { pane: '画布菜单', node: '节点菜单', quick: '快捷新增', connect: '引用生成' };

function close() {
  if (document.activeElement?.closest('[role=menu]'))
    canvasViewport.element()?.focus({ preventScroll: true });
  closeCanvasMenu();
}

/** Whichever of the canvas's menus is open. */
export function CanvasContextMenu() {
  const menu = useCanvasMenu(state => state.menu);
  return menu && <MenuAtPoint key={`${menu.kind} ${menu.clientX} ${menu.clientY}`} menu={menu} />;
}

function MenuAtPoint({ menu }: { menu: CanvasMenuState }) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const node = useOpenNode(menu.kind === 'node' ? menu.targetNodeId : '');
  useIsReadonly();
  // An SVG element takes no focus: the keys go back to the canvas, not to the anchor.
  const point = (
    <svg
      ref={setAnchor}
      aria-hidden
      className={styles.anchor}
      style={{ left: menu.clientX, top: menu.clientY }}
    />
  );
  return (
    <>
      {createPortal(point, document.body)}
      <DropdownMenu
        open
        onClose={close}
        anchorEl={anchor}
        gap={0}
        zIndex={zLayers.MENU}
        minWidth={208}
        className={`ctxmenu ${styles.menu}`}
        aria-label={names[menu.kind]}
        items={menuRows(menu, node)}
      />
    </>
  );
}
