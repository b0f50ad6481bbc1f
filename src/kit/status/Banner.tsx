import { CircleAlert, CircleCheck, Info, Sparkles, TriangleAlert, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import './banner.css';

const icons = { info: Info, ok: CircleCheck, warn: TriangleAlert, err: CircleAlert, brand: Sparkles };

export interface BannerProps {
  variant: keyof typeof icons;
  onClose?: () => void;
  action?: ReactNode;
  /** For what couldn't be read. */
  onRetry?: () => void;
  className?: string;
  children: ReactNode;
}

export function Banner({ variant, onClose, action, onRetry, className, children }: BannerProps) {
  const Icon = icons[variant];
  return (
    <div role="status" className={`cx-banner ${variant} ${className ?? ''}`}>
      <Icon size={16} className="cx-banner-icon" aria-hidden />
      <div className="cx-banner-text">{children}</div>
      {action}
      {onRetry && (
        <Button size="sm" variant="secondary" onClick={onRetry}>
          重试
        </Button>
      )}
      {onClose && (
        <IconButton label="关闭" size="sm" onClick={onClose}>
          <X />
        </IconButton>
      )}
    </div>
  );
}
