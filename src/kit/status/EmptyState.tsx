import type { ReactNode } from 'react';
import './emptyState.css';

export interface EmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  hint?: ReactNode;
  actions?: ReactNode;
  size?: 'sm' | 'md';
  className?: string;
}

export function EmptyState({ icon, title, hint, actions, size = 'md', className }: EmptyStateProps) {
  return (
    <div className={`cx-empty ${size === 'sm' ? 'sm' : ''} ${className ?? ''}`}>
      {icon && (
        <span className="cx-empty-icon" aria-hidden>
          {icon}
        </span>
      )}
      <div className="cx-empty-title">{title}</div>
      {hint && <div className="cx-empty-hint">{hint}</div>}
      {actions && <div className="cx-empty-actions">{actions}</div>}
    </div>
  );
}
