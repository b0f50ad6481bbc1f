import type { ReactNode } from 'react';

interface BarButtonProps {
  label: string;
  className?: string;
  onClick?(): void;
  children: ReactNode;
}

/** Shows a mark, and says what it does to whoever rests on it. */
export const BarButton = ({ label, className = 'tb-action', onClick, children }: BarButtonProps) => (
  <button type="button" className={className} title={label} aria-label={label} onClick={onClick}>
    {children}
  </button>
);
