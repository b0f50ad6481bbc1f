import { Fragment, type ReactNode } from 'react';
import './table.css';

export interface Column<Row> {
  title: string;
  /** With one, the table keeps to its widths and cuts what is longer. The columns without share the rest. */
  width?: string;
  isAmount?: boolean;
  cell(row: Row): ReactNode;
}

interface TableProps<Row> {
  columns: readonly (Column<Row> | false)[];
  rows?: readonly Row[];
  keyOf(row: Row): string | number;
  /** Opens below its row. */
  detailOf?(row: Row): ReactNode;
  loading: boolean;
  /** With one, no rows doesn't mean that there are none. */
  error?: unknown;
  emptyText: string;
}

export function Table<Row>({
  rows = [],
  keyOf,
  detailOf,
  loading,
  error,
  emptyText,
  ...given
}: TableProps<Row>) {
  if (error !== undefined && rows.length === 0) return null;
  const columns = given.columns.filter(column => column !== false);
  const isCut = columns.some(({ width }) => width);
  return (
    <table className="cx-table" aria-busy={loading} data-cut={isCut}>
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
        {rows.map(row => {
          const detail = detailOf?.(row);
          return (
            <Fragment key={keyOf(row)}>
              <tr data-open={Boolean(detail)}>
                {columns.map(({ title, isAmount, cell }) => {
                  const content = cell(row);
                  return (
                    <td
                      key={title}
                      data-amount={isAmount}
                      title={isCut && typeof content === 'string' ? content : undefined}
                    >
                      {content}
                    </td>
                  );
                })}
              </tr>
              {detail && (
                <tr className="cx-table-detail">
                  <td colSpan={columns.length}>{detail}</td>
                </tr>
              )}
            </Fragment>
          );
        })}
        {rows.length === 0 && (
          <tr className="cx-table-empty">
            <td colSpan={columns.length}>{loading ? '加载中…' : emptyText}</td>
          </tr>
        )}
      </tbody>
    </table>
  );
}
