import { type InputHTMLAttributes, useState } from 'react';
import styles from './bar.module.css';

interface CountFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, 'value' | 'onChange'> {
  label: string;
  /** 0 shows as nothing. */
  value: number;
  /** Hears only numbers above 0. */
  onChange(value: number): void;
}

/** Shows what is typed, so that it can be emptied on the way to another number, and the accepted value afterwards. */
export function CountField({
  label,
  value,
  onChange,
  max = Number.POSITIVE_INFINITY,
  ...input
}: CountFieldProps) {
  const [draft, setDraft] = useState<string>();
  return (
    <input
      {...input}
      type="number"
      min={1}
      aria-label={label}
      className={styles.number}
      value={draft ?? (value || '')}
      onFocus={({ target }) => target.select()}
      onBlur={() => setDraft(undefined)}
      onChange={({ target: { value: text, valueAsNumber: typed } }) => {
        setDraft(typed > Number(max) ? undefined : text);
        if (typed > 0) onChange(Math.min(Math.max(1, Math.round(typed)), Number(max)));
      }}
    />
  );
}
