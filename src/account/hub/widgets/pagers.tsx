import { ChevronLeft, ChevronRight } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Pagination, type PaginationProps } from '@/kit/controls/Pagination';
import { rowsPerPage } from '../usageClient';
import styles from './widgets.module.css';

interface HubPagerProps {
  page: number;
  total: number;
  pageSize?: number;
  onPage(page: number): void;
}

/** Under a list. */
export function HubPager({ page, total, pageSize = rowsPerPage, onPage }: HubPagerProps) {
  const pages = Math.ceil(total / pageSize);
  if (!(pages > 1)) return null;
  return (
    <div className={styles.pager}>
      <IconButton label="上一页" size="sm" disabled={page <= 1} onClick={() => onPage(page - 1)}>
        <ChevronLeft size={14} />
      </IconButton>
      {page} / {pages}
      <IconButton label="下一页" size="sm" disabled={page >= pages} onClick={() => onPage(page + 1)}>
        <ChevronRight size={14} />
      </IconButton>
    </div>
  );
}

/** Above a list, with the number of its rows. */
export function HubPagerHeader({ unit = '条', ...pager }: HubPagerProps & { unit?: string }) {
  if (!Number.isFinite(pager.total) || pager.total <= 0) return null;
  return (
    <div className={styles.pagerHeader}>
      共 {pager.total} {unit}
      <HubPager {...pager} />
    </div>
  );
}

/** Under a table. */
export function HubTablePager(props: PaginationProps) {
  if (props.total <= 0) return null;
  return (
    <div className={styles.tablePager}>
      <Pagination {...props} />
      <span>
        共 {props.total} 条{props.total >= 10_000 && '（超过 10000 仅显示 10000）'}
      </span>
    </div>
  );
}
