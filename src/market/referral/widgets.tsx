import type { ReactNode } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { Pager, type PagerProps } from '@/kit/controls/Pager';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import { Banner } from '@/kit/status/Banner';
import styles from './referral.module.css';

export function SectionCard({
  title,
  aside,
  actions,
  children,
}: {
  title: string;
  aside?: string;
  actions?: ReactNode;
  children: ReactNode;
}) {
  return (
    <section aria-label={title} className={`cx-frame ${styles.section}`}>
      <header>
        <h3>{title}</h3>
        {aside && <small>{aside}</small>}
        {actions && <div>{actions}</div>}
      </header>
      {children}
    </section>
  );
}

const tones = { ok: 'ok', warn: 'warn', danger: 'err', muted: 'idle' } satisfies Record<string, BadgeStatus>;
export type Tone = keyof typeof tones;

export const StatusTag = ({ tone, label }: { tone: Tone; label: string }) => (
  <Badge tone="status" status={tones[tone]} className={styles.tag}>
    {label}
  </Badge>
);

export function LoadFailure({ error, onRetry }: { error?: string; onRetry(): void }) {
  return (
    error && (
      <Banner variant="err" onRetry={onRetry}>
        {error}
      </Banner>
    )
  );
}

export const Day = ({ at }: { at: number }) => <time>{formatUnixTime(at, 'date')}</time>;

/** An action that reads as part of a text. */
export function LinkButton({
  children,
  ...button
}: {
  disabled?: boolean;
  title?: string;
  'aria-label'?: string;
  onClick(): void;
  children: ReactNode;
}) {
  return (
    <button type="button" className={styles.link} {...button}>
      {children}
    </button>
  );
}

export const DistributionPager = (pager: PagerProps) => <Pager {...pager} worded />;
