import type { ReactNode } from 'react';
import './chip.css';

export interface TogglePillProps {
  active: boolean;
  onClick: () => void;
  disabled?: boolean;
  title?: string;
  children: ReactNode;
}

/** One value of a short list that is all in view. */
export function TogglePill({ active, ...button }: TogglePillProps) {
  return (
    <button
      {...button}
      type="button"
      aria-pressed={active}
      className={active ? 'cx-pill active' : 'cx-pill'}
    />
  );
}
