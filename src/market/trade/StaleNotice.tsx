import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';

interface StaleNoticeProps {
  variant?: 'warn' | 'err';
  disabled?: boolean;
  onRefresh(): void;
  children: ReactNode;
}

/** What is shown may no longer hold: says so, with the way to know again. */
export function StaleNotice({ variant = 'warn', disabled, onRefresh, children }: StaleNoticeProps) {
  const refresh = (
    <Button size="sm" disabled={disabled} onClick={onRefresh}>
      刷新
    </Button>
  );
  return (
    <Banner variant={variant} action={refresh}>
      {children}
    </Banner>
  );
}
