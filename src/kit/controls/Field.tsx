import { createContext, type ReactNode, useId } from 'react';
import './textField.css';

/** The id that the label around a control names. The control takes it by itself. */
export const FieldId = createContext<string | undefined>(undefined);

interface FieldProps {
  label: ReactNode;
  /** The label stands over several controls, or over none. */
  isGroup?: boolean;
  children: ReactNode;
}

/** What the user fills in, under its label. */
export function Field({ label, isGroup, children }: FieldProps) {
  const id = useId();
  return (
    <div className="cx-labelled">
      {isGroup ? <span>{label}</span> : <label htmlFor={id}>{label}</label>}
      <FieldId value={isGroup ? undefined : id}>{children}</FieldId>
    </div>
  );
}
