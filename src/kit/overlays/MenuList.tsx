import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { zLayers } from '../zLayers';
import { MenuRow } from './MenuRow';
import { Popover } from './Popover';
import { useSubmenu } from './useSubmenu';
import './menu.css';

export interface MenuItem {
  /** Unique in its menu. */
  key: string;
  label?: ReactNode;
  icon?: ReactNode;
  /** A grey note at the row's end, such as its keys. */
  hint?: string;
  /** Given for choices; the chosen one shows a check mark. */
  selected?: boolean;
  /** Given for what is switched on and off; it shows the same mark while it is on. */
  isOn?: boolean;
  danger?: boolean;
  disabled?: boolean;
  /** A divider line; nothing else of the item is used. */
  separator?: boolean;
  /** A group title that shows `label`. */
  header?: boolean;
  /** The items of a submenu. */
  children?: readonly MenuItem[];
  onSelect?: () => void;
  /** The pointer has come onto the item. */
  onHover?: () => void;
  /** Choosing the item leaves the menu open. */
  keepOpen?: boolean;
}

export interface MenuListProps {
  items: readonly MenuItem[];
  /** The group of the popover around the menu, so that a press in a submenu doesn't close it. */
  group?: string;
  onRequestCloseAll: () => void;
  /** Given to submenus. */
  onRequestCloseSelf?: () => void;
  autoFocusFirst?: boolean;
  /** The item that gets the focus in place of the first one. */
  startKey?: string;
  minWidth?: number;
  'aria-label'?: string;
  onContentMouseEnter?: () => void;
  onContentMouseLeave?: () => void;
}

const focusableRows = (menu: HTMLElement | null): HTMLElement[] => [
  ...(menu?.querySelectorAll<HTMLElement>('.cx-menu-item:enabled') ?? []),
];

export function MenuList({
  items,
  group,
  onRequestCloseAll,
  onRequestCloseSelf,
  autoFocusFirst = false,
  startKey,
  minWidth = 0,
  'aria-label': label,
  onContentMouseEnter,
  onContentMouseLeave,
}: MenuListProps) {
  const menuRef = useRef<HTMLDivElement>(null);
  const submenu = useSubmenu();

  const focusStart = useEffectEvent(() => {
    const menu = menuRef.current;
    const rows = focusableRows(menu);
    const start = rows.find(row => row.dataset.key === startKey) ?? rows[0];
    if (!menu || !start) return;
    start.focus({ preventScroll: true });
    menu.scrollTop = start.offsetTop - (menu.clientHeight - start.offsetHeight) / 2;
  });
  useEffect(() => {
    if (autoFocusFirst) focusStart();
  }, [autoFocusFirst]);

  const closeAll = () => {
    submenu.close();
    onRequestCloseAll();
  };
  const choose = (item: MenuItem) => {
    if (item.children) return submenu.open(item.key, { focusFirst: true });
    item.onSelect?.();
    if (!item.keepOpen) closeAll();
  };

  const handleKey = (event: KeyboardEvent) => {
    const rows = focusableRows(menuRef.current);
    const index = rows.indexOf(document.activeElement as HTMLElement);
    const item = items.find(({ key }) => key === rows[index]?.dataset.key);
    switch (event.key) {
      case 'ArrowDown':
        rows[(index + 1) % rows.length]?.focus();
        break;
      case 'ArrowUp':
        rows.at(Math.max(index, 0) - 1)?.focus();
        break;
      case 'ArrowRight':
        if (item?.children) choose(item);
        break;
      case 'ArrowLeft':
        onRequestCloseSelf?.();
        break;
      case 'Enter':
      case ' ':
        if (item) choose(item);
        break;
      case 'Tab':
        // The focus goes back to what opened the menu, and the browser moves it on from there.
        return closeAll();
      default:
        return;
    }
    // A submenu's keys reach the menus around it too.
    event.preventDefault();
    event.stopPropagation();
  };

  /** One row is lit: the keys go on from where the pointer was. Rows that scroll past a resting pointer don't count. */
  const followPointer = ({ target, movementX, movementY }: PointerEvent) => {
    const menu = menuRef.current;
    const row = focusableRows(menu).find(row => row.contains(target as Node));
    if ((movementX || movementY) && menu?.contains(document.activeElement))
      row?.focus({ preventScroll: true });
  };

  return (
    <div
      ref={menuRef}
      role="menu"
      aria-label={label}
      tabIndex={-1}
      className="cx-menu cx-panel"
      style={{ minWidth: Math.max(180, minWidth) }}
      onKeyDown={handleKey}
      onPointerMove={followPointer}
      onMouseEnter={onContentMouseEnter}
      onMouseLeave={onContentMouseLeave}
    >
      {items.map(item => {
        if (item.separator) return <hr key={item.key} className="cx-menu-separator" />;
        if (item.header) {
          return (
            <div key={item.key} className="cx-menu-header">
              {item.label}
            </div>
          );
        }
        if (item.children) {
          return (
            <ItemWithSubmenu
              key={item.key}
              item={item}
              group={group}
              submenu={submenu}
              onChoose={() => choose(item)}
              onRequestCloseAll={closeAll}
            />
          );
        }
        return (
          <MenuRow
            key={item.key}
            item={item}
            onClick={({ detail }) => {
              // One that asks for a second press takes a double click as the first.
              if (!item.danger || detail !== 2) choose(item);
            }}
            onPointerEnter={() => {
              submenu.close();
              item.onHover?.();
            }}
          />
        );
      })}
    </div>
  );
}

const submenuRoom = 200;

interface ItemWithSubmenuProps {
  item: MenuItem;
  group: string | undefined;
  submenu: ReturnType<typeof useSubmenu>;
  onChoose: () => void;
  onRequestCloseAll: () => void;
}

function ItemWithSubmenu({ item, group, submenu, onChoose, onRequestCloseAll }: ItemWithSubmenuProps) {
  const [row, setRow] = useState<HTMLButtonElement | null>(null);
  const isOpen = submenu.isOpen(item.key);
  // Pushed back into the window, it would cover the menu that it belongs to.
  const isCramped =
    isOpen && row !== null && row.getBoundingClientRect().right + submenuRoom > window.innerWidth;
  return (
    <>
      <MenuRow
        ref={setRow}
        item={item}
        aria-expanded={isOpen}
        onClick={onChoose}
        onPointerEnter={() => submenu.open(item.key)}
        onPointerLeave={submenu.closeSoon}
      />
      <Popover
        open={isOpen}
        onClose={submenu.close}
        anchorEl={row}
        placement={isCramped ? 'left' : 'right'}
        gap={0}
        zIndex={zLayers.MENU}
        group={group}
      >
        <div className="cx-submenu-bridge" onPointerEnter={submenu.keep} onPointerLeave={submenu.closeSoon}>
          <MenuList
            items={item.children ?? []}
            group={group}
            autoFocusFirst={isOpen && submenu.focusFirst}
            onRequestCloseAll={onRequestCloseAll}
            onRequestCloseSelf={() => {
              submenu.close();
              row?.focus();
            }}
          />
        </div>
      </Popover>
    </>
  );
}
