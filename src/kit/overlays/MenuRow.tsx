import { Check, ChevronRight } from 'lucide-react';
import type { ButtonHTMLAttributes, Ref } from 'react';
import type { MenuItem } from './MenuList';

interface MenuRowProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  item: MenuItem;
  ref?: Ref<HTMLButtonElement>;
}

/** How one item of a menu looks and is announced. */
export function MenuRow({ item, ...button }: MenuRowProps) {
  const isMarked = item.selected ?? item.isOn;
  const markedRole = item.selected === undefined ? 'menuitemcheckbox' : 'menuitemradio';
  const role = isMarked === undefined ? { role: 'menuitem' } : { role: markedRole, 'aria-checked': isMarked };
  const classes = ['cx-menu-item', isMarked && 'selected', item.danger && 'danger'];
  return (
    <button
      {...button}
      type="button"
      {...role}
      aria-haspopup={item.children && 'menu'}
      data-key={item.key}
      tabIndex={-1}
      disabled={item.disabled}
      className={classes.filter(Boolean).join(' ')}
    >
      {item.icon && <span className="cx-menu-icon">{item.icon}</span>}
      <span className="cx-menu-label">{item.label}</span>
      {item.hint && <span className="cx-menu-hint">{item.hint}</span>}
      {isMarked && <Check size={14} className="cx-menu-mark" aria-hidden />}
      {item.children && <ChevronRight size={14} className="cx-menu-mark" aria-hidden />}
    </button>
  );
}
