import type { ReactNode } from 'react';
import './badge.css';

export type BadgeStatus = 'info' | 'ok' | 'warn' | 'err' | 'brand' | 'idle';

export interface BadgeProps {
  /** "status" shows a coloured dot with the label; otherwise the badge counts, or is an unread dot. */
  tone?: 'status';
  /** The dot's colour; "err" marks a counter as needing action. */
  status?: BadgeStatus;
  count?: number;
  max?: number;
  children?: ReactNode;
  className?: string;
}

export function Badge({ tone, status, count, max = 99, children, className = '' }: BadgeProps) {
  if (tone === 'status') {
    return (
      <span role="status" className={`cx-badge-status ${status ?? 'info'} ${className}`}>
        {children}
      </span>
    );
  }
  if (count === undefined) return <span aria-hidden className={`cx-unread ${className}`} />;

  const text = countText(count, max);
  const needsAction = status === 'err';
  return (
    <span
      role="img"
      aria-label={needsAction ? `${text}（需处理）` : text}
      className={`cx-cnt ${needsAction ? 'err' : ''} ${className}`}
    >
      {text}
    </span>
  );
}

function countText(count: number, max: number): string {
  const limit = max > 0 ? Math.floor(max) : 99;
  const shown = Math.max(0, Math.floor(count) || 0);
  return shown > limit ? `${limit}+` : String(shown);
}
