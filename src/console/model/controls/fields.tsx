/*
 * Building blocks for parameter popovers: a panel with an optional heading, labelled groups of
 * controls, switch rows, pill choices and notes. None of them keeps a setting. The current value
 * comes in as a prop and a change goes out through a callback, so the caller has to pass the new
 * value back for it to show.
 */
import { type ReactNode, useId } from 'react';
import { Switch } from '@/kit/controls/Switch';
import { TogglePill } from '@/kit/controls/TogglePill';
import styles from './fields.module.css';

/** The surface of a parameter popover. */
export function ParamsPanel({ heading, children }: { heading?: string; children: ReactNode }) {
  return (
    <section role="dialog" aria-label="参数设置" className={`cx-panel ${styles.panel}`}>
      {heading && <Heading>{heading}</Heading>}
      {children}
    </section>
  );
}

export const Heading = ({ children }: { children: string }) => <h3 className={styles.heading}>{children}</h3>;

interface FieldProps {
  label?: string;
  title?: string;
  /** Dims the controls, which then take no input. */
  disabled?: boolean;
  children: ReactNode;
}

/** Controls under their common label. */
export function Field({ label, children, ...fieldset }: FieldProps) {
  // A generated id keeps several fields on one page apart. Without a label the attribute that
  // refers to it is left out. `title` and `disabled` arrive in `fieldset`, and a disabled native
  // fieldset disables the form controls inside it.
  const labelId = useId();
  return (
    <fieldset {...fieldset} className={styles.field} aria-labelledby={label && labelId}>
      {label && (
        <span id={labelId} className={styles.label}>
          {label}
        </span>
      )}
      {children}
    </fieldset>
  );
}

interface SwitchRowProps {
  label: string;
  value: boolean;
  onChange(isOn: boolean): void;
}

export const SwitchRow = ({ value, ...props }: SwitchRowProps) => (
  <div className={styles.switchRow}>
    <Switch {...props} checked={value} />
  </div>
);

interface PillsProps<Value> {
  value: Value;
  options: readonly { value: Value; label: string; title?: string }[];
  onChange(value: Value): void;
}

/**
 * Values also serve as React keys, hence strings or numbers, and no two options may share one. The
 * comparison is strict: a value that equals no option leaves all pills inactive. Clicking the
 * active pill reports its value again.
 */
export function Pills<Value extends string | number>({ value, options, onChange }: PillsProps<Value>) {
  return options.map(option => (
    <TogglePill
      key={option.value}
      title={option.title}
      active={option.value === value}
      onClick={() => onChange(option.value)}
    >
      {option.label}
    </TogglePill>
  ));
}

export function PillField<Value extends string | number>({
  label,
  ...pills
}: PillsProps<Value> & { label: string }) {
  return (
    <Field label={label}>
      <div className={styles.pills}>
        <Pills {...pills} />
      </div>
    </Field>
  );
}

export function Note({ tone = 'plain', children }: { tone?: 'plain' | 'ok' | 'warn'; children: ReactNode }) {
  return (
    <p className={styles.note} data-tone={tone}>
      {children}
    </p>
  );
}
