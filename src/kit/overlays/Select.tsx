import { type ReactNode, useState } from 'react';
import { zLayers } from '../zLayers';
import { DropdownMenu } from './DropdownMenu';
import type { Placement } from './Popover';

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
  className?: string;
  id?: string;
  title?: string;
  placement?: Placement;
  emptyLabel?: string;
  popoverGroup?: string;
  zIndex?: number;
  'aria-label'?: string;
}

export function Select<Value extends string>({
  value,
  onChange,
  options,
  placeholder = '请选择',
  disabled,
  className = '',
  zIndex = zLayers.MENU,
  ...rest
}: SelectProps<Value>) {
  const [trigger, setTrigger] = useState<HTMLButtonElement | null>(null);
  const [open, setOpen] = useState(false);
  const selected = options.find(option => !option.header && option.value === value);
  return (
    <>
      <button
        ref={setTrigger}
        type="button"
        id={rest.id}
        title={rest.title}
        aria-label={rest['aria-label']}
        disabled={disabled}
        className={`cx-select ${className}`}
        onClick={() => setOpen(!open)}
      >
        {selected ? (selected.triggerLabel ?? selected.label) : placeholder}
      </button>
      <DropdownMenu
        open={open}
        onClose={() => setOpen(false)}
        anchorEl={trigger}
        zIndex={zIndex}
        items={options.map(option => ({
          key: option.value,
          label: option.label,
          onSelect: () => onChange(option.value),
        }))}
      />
    </>
  );
}
