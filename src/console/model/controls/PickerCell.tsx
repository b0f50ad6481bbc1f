import type { ReactNode } from 'react';
import type { LabelledValue } from '../records';
import styles from './picker.module.css';

export interface PickerOption<Value extends string = string> extends LabelledValue<Value> {
  glyph?: ReactNode;
  disabled?: boolean;
}

export function PickerCell({ option, ...cell }: { option: PickerOption; pressed: boolean; onClick(): void }) {
  return (
    <button
      type="button"
      className={styles.cell}
      aria-pressed={cell.pressed}
      disabled={option.disabled}
      onClick={cell.onClick}
    >
      {option.glyph}
      {option.label}
    </button>
  );
}
