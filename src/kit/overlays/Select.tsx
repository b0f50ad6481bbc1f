import { ChevronDown } from 'lucide-react';
import { type ReactNode, use, useState } from 'react';
import { FieldId } from '../controls/Field';
import { zLayers } from '../zLayers';
import { DropdownMenu } from './DropdownMenu';
import type { MenuItem } from './MenuList';
import type { Placement } from './place';
import './select.css';

export interface SelectOption<Value extends string = string> {
  value: Value;
  label: ReactNode;
  /** Shown in the closed field instead of `label`. */
  triggerLabel?: ReactNode;
  disabled?: boolean;
  /** A group title; can't be chosen. */
  header?: boolean;
}

export interface SelectProps<Value extends string = string> {
  value: Value | undefined;
  onChange: (value: Value) => void;
  options: readonly SelectOption<Value>[];
  placeholder?: string;
  disabled?: boolean;
  size?: 'sm' | 'md';
  className?: string;
  id?: string;
  title?: string;
  placement?: Placement;
  emptyLabel?: ReactNode;
  popoverGroup?: string;
  zIndex?: number;
  'aria-label'?: string;
}

export function Select<Value extends string>({
  value,
  onChange,
  options,
  placeholder = '请选择',
  size = 'md',
  className,
  placement,
  emptyLabel = '无可选项',
  popoverGroup,
  zIndex = zLayers.MENU,
  ...trigger
}: SelectProps<Value>) {
  const [anchor, setAnchor] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const [minWidth, setMinWidth] = useState(0);
  const selected = options.find(option => !option.header && option.value === value);

  const items: MenuItem[] = options.map(option => ({
    key: option.value,
    label: option.label,
    header: option.header,
    disabled: option.disabled,
    selected: option === selected,
    onSelect: () => onChange(option.value),
  }));
  const emptyItems: MenuItem[] = [{ key: 'empty', label: emptyLabel, disabled: true }];

  return (
    <>
      <button
        id={use(FieldId)}
        {...trigger}
        ref={setAnchor}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={open}
        className={`cx-select ${size === 'sm' ? 'size-sm' : ''} ${className ?? ''}`}
        onClick={event => {
          setMinWidth(event.currentTarget.offsetWidth);
          setOpen(!open);
        }}
      >
        <span className={selected ? 'cx-select-value' : 'cx-select-value placeholder'}>
          {selected ? (selected.triggerLabel ?? selected.label) : placeholder}
        </span>
        <ChevronDown size={14} className="cx-select-caret" aria-hidden />
      </button>
      <DropdownMenu
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={anchor}
        placement={placement}
        zIndex={zIndex}
        group={popoverGroup}
        minWidth={minWidth}
        startKey={selected?.value}
        items={items.length > 0 ? items : emptyItems}
      />
    </>
  );
}
