import type { CSSProperties } from 'react';
import { Field } from './fields';
import { PickerCell, type PickerOption } from './PickerCell';
import { PickerWheel } from './PickerWheel';
import styles from './picker.module.css';

interface SegmentedPickerProps<Value extends string> {
  label?: string;
  value: Value;
  options: readonly PickerOption<Value>[];
  onChange?(value: Value): void;
  disabled?: boolean;
  title?: string;
  /** The least width of an option, in pixels. */
  minCellWidth?: number;
  /** The cells pass under a window in the middle, instead of wrapping. */
  scroll?: boolean;
}

export function SegmentedPicker<Value extends string>(props: SegmentedPickerProps<Value>) {
  const { value, options, onChange, minCellWidth = 64, scroll, ...field } = props;
  function choose(option: PickerOption<Value> | undefined) {
    if (option && !option.disabled && !field.disabled && option.value !== value) onChange?.(option.value);
  }
  return (
    <Field {...field}>
      <div
        className={scroll ? styles.wheel : styles.cells}
        style={{ '--cell-width': `${minCellWidth}px` } as CSSProperties}
      >
        {scroll ? (
          <PickerWheel options={options} value={value} onChoose={index => choose(options[index])} />
        ) : (
          options.map(option => (
            <PickerCell
              key={option.value}
              option={option}
              pressed={option.value === value}
              onClick={() => choose(option)}
            />
          ))
        )}
      </div>
    </Field>
  );
}
