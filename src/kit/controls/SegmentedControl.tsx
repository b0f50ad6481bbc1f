import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { neighbourByKey } from './neighbour';
import './segmentedControl.css';

export interface SegmentedOption<Value extends string = string> {
  value: Value;
  label: ReactNode;
  disabled?: boolean;
}

export interface SegmentedControlProps<Value extends string = string> {
  value: Value;
  options: readonly SegmentedOption<Value>[];
  onChange: (value: Value) => void;
  size?: 'sm' | 'md';
  'aria-label'?: string;
}

const sameDirection: Record<string, string> = { ArrowDown: 'ArrowRight', ArrowUp: 'ArrowLeft' };

export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  size = 'md',
  ...rest
}: SegmentedControlProps<Value>) {
  // The selected button pops when it was chosen, not when the control first shows.
  const [last, setLast] = useState({ value, pops: false });
  if (last.value !== value) setLast({ value, pops: true });

  const moveByKey = (event: KeyboardEvent<HTMLElement>, from: SegmentedOption<Value>) => {
    const enabled = options.filter(option => !option.disabled);
    const next = neighbourByKey(enabled, from, sameDirection[event.key] ?? event.key);
    if (!next) return;
    event.preventDefault();
    onChange(next.value);
    const button = event.currentTarget.parentElement?.children[options.indexOf(next)];
    if (button instanceof HTMLElement) button.focus();
  };
  return (
    <fieldset {...rest} className={size === 'sm' ? 'cx-seg cx-seg-sm' : 'cx-seg'}>
      {options.map(option => {
        const isSelected = option.value === value;
        return (
          <button
            key={option.value}
            type="button"
            aria-pressed={isSelected}
            disabled={option.disabled}
            className={isSelected ? `on ${last.pops ? 'sel-pop' : ''}` : undefined}
            onClick={() => onChange(option.value)}
            onKeyDown={event => moveByKey(event, option)}
          >
            {option.label}
          </button>
        );
      })}
    </fieldset>
  );
}
