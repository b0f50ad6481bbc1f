import type { ReactNode } from 'react';

export interface MenuItem {
  /** Unique in its menu. */
  key: string;
  label?: ReactNode;
  icon?: ReactNode;
  selected?: boolean;
  danger?: boolean;
  disabled?: boolean;
  /** A divider line; nothing else of the item is used. */
  separator?: boolean;
  /** A group title that shows `label`. */
  header?: boolean;
  /** The items of a submenu. */
  children?: readonly MenuItem[];
  onSelect?: () => void;
  /** Choosing the item leaves the menu open. */
  keepOpen?: boolean;
}

export interface MenuListProps {
  items: readonly MenuItem[];
  onRequestCloseAll: () => void;
  minWidth?: number;
}

export function MenuList({ items, onRequestCloseAll, minWidth }: MenuListProps) {
  return (
    <div role="menu" className="cx-menu" style={{ minWidth }}>
      {items.map(item => (
        <button
          key={item.key}
          type="button"
          role="menuitem"
          disabled={item.disabled}
          onClick={() => {
            item.onSelect?.();
            if (!item.keepOpen) onRequestCloseAll();
          }}
        >
          {item.icon}
          {item.label}
        </button>
      ))}
    </div>
  );
}
