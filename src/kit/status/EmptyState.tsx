import type { ReactNode } from 'react';
import { Button } from '../controls/Button';
import './emptyState.css';

export interface EmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  hint?: ReactNode;
  actions?: ReactNode;
  /** For what couldn't be read. */
  onRetry?: () => void;
  size?: 'sm' | 'md';
  className?: string;
}

export function EmptyState({ icon, title, hint, actions, onRetry, size = 'md', className }: EmptyStateProps) {
  return (
    <div className={`cx-empty ${size === 'sm' ? 'sm' : ''} ${className ?? ''}`}>
      {icon && (
        <span className="cx-empty-icon" aria-hidden>
          {icon}
        </span>
      )}
      <div className="cx-empty-title">{title}</div>
      {hint && <div className="cx-empty-hint">{hint}</div>}
      {(actions || onRetry) && (
        <div className="cx-empty-actions">
          {actions}
          {onRetry && (
            <Button size={size} onClick={onRetry}>
              重试
            </Button>
          )}
        </div>
      )}
    </div>
  );
}
