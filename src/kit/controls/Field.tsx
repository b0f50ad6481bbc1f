import { type ReactNode, useId } from 'react';
import './textField.css';

interface FieldProps {
  label: ReactNode;
  /** A single control takes the id that its label names. */
  children: ReactNode | ((id: string) => ReactNode);
}

/** What the user fills in, under its label. */
export function Field({ label, children }: FieldProps) {
  const id = useId();
  return (
    <div className="cx-labelled">
      {typeof children === 'function' ? <label htmlFor={id}>{label}</label> : <span>{label}</span>}
      {typeof children === 'function' ? children(id) : children}
    </div>
  );
}
