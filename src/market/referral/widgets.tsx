import { Fragment, type ReactNode } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { Button } from '@/kit/controls/Button';
import { Select } from '@/kit/overlays/Select';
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
    <section aria-label={title} className={styles.section}>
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
  if (!error) return null;
  const retry = (
    <Button size="sm" variant="secondary" onClick={onRetry}>
      重试
    </Button>
  );
  return (
    <Banner variant="err" action={retry}>
      {error}
    </Banner>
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

interface DistributionPagerProps {
  page: number;
  total: number;
  pageSize: number;
  onPage(page: number): void;
  pageSizeOptions?: readonly number[];
  onPageSize?(size: number): void;
}

export function DistributionPager(props: DistributionPagerProps) {
  const { page, total, pageSize, onPage, pageSizeOptions, onPageSize } = props;
  if (total <= 0) return null;
  const pages = Math.max(1, Math.ceil(total / pageSize));
  return (
    <div className={styles.pager}>
      {pageSizeOptions && onPageSize && (
        <Select
          aria-label="每页条数"
          className={styles.pageSize}
          value={String(pageSize)}
          options={pageSizeOptions.map(size => ({ value: String(size), label: `每页 ${size} 条` }))}
          onChange={size => onPageSize(Number(size))}
        />
      )}
      共 {total} 条
      <Button size="sm" variant="ghost" disabled={page <= 1} onClick={() => onPage(page - 1)}>
        上一页
      </Button>
      {page} / {pages}
      <Button size="sm" variant="ghost" disabled={page >= pages} onClick={() => onPage(page + 1)}>
        下一页
      </Button>
    </div>
  );
}

export interface Column<Row> {
  title: string;
  isAmount?: boolean;
  cell(row: Row): ReactNode;
}

interface RowsTableProps<Row> {
  columns: readonly (Column<Row> | false)[];
  rows: readonly Row[];
  keyOf(row: Row): string | number;
  /** Opens below its row. */
  detailOf?(row: Row): ReactNode;
  loading: boolean;
  emptyText: string;
}

export function RowsTable<Row>({ rows, keyOf, detailOf, loading, emptyText, ...given }: RowsTableProps<Row>) {
  const columns = given.columns.filter(column => column !== false);
  return (
    <table className={styles.table} aria-busy={loading}>
      <thead>
        <tr>
          {columns.map(({ title, isAmount }) => (
            <th key={title} data-amount={isAmount}>
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(row => {
          const detail = detailOf?.(row);
          return (
            <Fragment key={keyOf(row)}>
              <tr data-open={Boolean(detail)}>
                {columns.map(({ title, isAmount, cell }) => (
                  <td key={title} data-amount={isAmount}>
                    {cell(row)}
                  </td>
                ))}
              </tr>
              {detail && (
                <tr className={styles.detail}>
                  <td colSpan={columns.length}>{detail}</td>
                </tr>
              )}
            </Fragment>
          );
        })}
        {rows.length === 0 && (
          <tr className={styles.empty}>
            <td colSpan={columns.length}>{loading ? '加载中…' : emptyText}</td>
          </tr>
        )}
      </tbody>
    </table>
  );
}
