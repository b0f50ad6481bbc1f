import { RefreshCw } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import styles from './records.module.css';

/** Its text counts once the user presses Enter or leaves it. */
export function FilterField({
  label,
  applied,
  onApply,
}: {
  label: string;
  applied: string;
  onApply(text: string): void;
}) {
  const [text, setText] = useState(applied);
  const apply = () => text.trim() !== applied && onApply(text.trim());
  return (
    <TextField
      value={text}
      onChange={setText}
      onBlur={apply}
      onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && apply()}
      placeholder={label}
      aria-label={label}
      className={styles.filter}
    />
  );
}

export function RefreshButton({ loading, reload }: { loading: boolean; reload(): void }) {
  return (
    <Button
      size="sm"
      variant="ghost"
      className={styles.refresh}
      iconLeft={<RefreshCw />}
      loading={loading}
      onClick={reload}
    >
      刷新
    </Button>
  );
}

export function LoadFailure({ error }: { error: unknown }) {
  return error !== undefined && <Banner variant="err">{errorMessage(error, '请求失败')}</Banner>;
}

export interface Column<Row> {
  title: string;
  /** Left out, it takes the room that the others leave. */
  width?: string;
  isAmount?: boolean;
  cell(row: Row): ReactNode;
}

interface RecordTableProps<Row> {
  columns: Column<Row>[];
  rows?: Row[];
  loading: boolean;
  error?: unknown;
  emptyText: string;
}

export function RecordTable<Row extends { id: string | number }>({
  columns,
  rows,
  loading,
  error,
  emptyText,
}: RecordTableProps<Row>) {
  if (error !== undefined) return <LoadFailure error={error} />;
  if (!rows?.length)
    return <EmptyState icon={loading && <Spinner />} title={loading ? '加载中…' : emptyText} />;
  return (
    <table className={styles.table} aria-busy={loading}>
      <thead>
        <tr>
          {columns.map(({ title, width, isAmount }) => (
            <th key={title} style={{ width }} data-amount={isAmount}>
              {title}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(row => (
          <tr key={row.id}>
            {columns.map(({ title, isAmount, cell }) => {
              const content = cell(row);
              return (
                <td
                  key={title}
                  data-amount={isAmount}
                  title={typeof content === 'string' ? content : undefined}
                >
                  {content}
                </td>
              );
            })}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
