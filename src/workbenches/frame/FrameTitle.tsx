import { Pencil } from 'lucide-react';
import { useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey, takeFocus } from '@/kit/keys';
import styles from './frame.module.css';

interface FrameTitleProps {
  shown: string;
  /** The text that the field starts with. */
  value: string;
  tooltip: string;
  /** The accessible name of the button. */
  label?: string;
  fieldLabel: string;
  placeholder?: string;
  maxLength?: number;
  onRename(title: string): void;
}

/** The name of the opened thing in a workbench's bar. A click lets the user change it. */
export function FrameTitle({
  shown,
  value,
  tooltip,
  label,
  fieldLabel,
  placeholder,
  maxLength,
  onRename,
}: FrameTitleProps) {
  const [typed, setTyped] = useState<string>();

  function commit() {
    if (typed !== undefined && typed !== value) onRename(typed);
    setTyped(undefined);
  }

  if (typed === undefined) {
    return (
      <button
        type="button"
        className={styles.title}
        title={tooltip}
        aria-label={label}
        onClick={() => setTyped(value)}
      >
        <span>{shown}</span>
        <Pencil size={12} aria-hidden />
      </button>
    );
  }
  return (
    <TextField
      className={styles.titleField}
      aria-label={fieldLabel}
      placeholder={placeholder}
      maxLength={maxLength}
      ref={takeFocus}
      value={typed}
      onChange={setTyped}
      onBlur={commit}
      onKeyDown={event => {
        if (isComposingKey(event)) return;
        if (event.key === 'Enter') commit();
        if (event.key !== 'Escape') return;
        // The key would also close the workbench.
        event.stopPropagation();
        setTyped(undefined);
      }}
    />
  );
}
