import { X } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import './chip.css';

export interface ChipProps {
  selected?: boolean;
  onSelect?: () => void;
  onRemove?: () => void;
  tone?: 'default' | 'brand';
  disabled?: boolean;
  testId?: string;
  children: ReactNode;
}

export function Chip({
  selected = false,
  onSelect,
  onRemove,
  tone = 'default',
  disabled = false,
  testId,
  children,
}: ChipProps) {
  const selectByKey = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    onSelect?.();
  };
  const toggle = onSelect &&
    !disabled && {
      role: 'button',
      tabIndex: 0,
      'aria-pressed': selected,
      onClick: onSelect,
      onKeyDown: selectByKey,
    };
  const states = `${selected ? 'selected' : ''} ${disabled ? 'disabled' : ''}`;
  return (
    <span {...toggle} className={`cx-chip cx-chip-tone-${tone} ${states}`} data-testid={testId}>
      {children}
      {onRemove && (
        <button
          type="button"
          aria-label="移除"
          disabled={disabled}
          onClick={event => {
            event.stopPropagation();
            onRemove();
          }}
        >
          <X size={12} />
        </button>
      )}
    </span>
  );
}
