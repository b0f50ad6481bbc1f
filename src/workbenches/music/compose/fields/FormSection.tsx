import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import styles from './fields.module.css';

interface FormSectionProps {
  label: string;
  required?: boolean;
  hint?: string;
  /** Stands at the end of the label's line. */
  extra?: ReactNode;
  error?: string;
  children: ReactNode;
  /** Stands below the field and its error. */
  trailing?: ReactNode;
}

export function FormSection({ label, required, hint, extra, error, children, trailing }: FormSectionProps) {
  return (
    <section className={styles.section} data-invalid={error ? true : undefined}>
      <div className={styles.head}>
        <h4>
          {label}
          {required && <b aria-hidden>*</b>}
        </h4>
        {hint && <small>{hint}</small>}
        {extra && <div className={styles.extra}>{extra}</div>}
      </div>
      {children}
      {error && (
        <p role="alert" className={styles.error}>
          <CircleAlert size={14} aria-hidden />
          {error}
        </p>
      )}
      {trailing}
    </section>
  );
}
