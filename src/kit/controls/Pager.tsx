import { Select } from '../overlays/Select';
import { Pagination, type PaginationProps } from './Pagination';

export interface PagerProps extends Omit<PaginationProps, 'onChange'> {
  onPage(page: number): void;
  /** What the list counts. */
  unit?: string;
  pageSizeOptions?: readonly number[];
  onPageSize?(size: number): void;
}

/** How long a list's pages are, how much there is, and the way between pages. `compact`: only if there are several. */
export function Pager({
  onPage,
  unit = '条',
  pageSizeOptions,
  onPageSize,
  className = '',
  ...pages
}: PagerProps) {
  const { total, pageSize } = pages;
  if (!(total > 0)) return null;
  return (
    <div className={`cx-pager ${className}`}>
      {pageSizeOptions && onPageSize && (
        <Select
          aria-label="每页条数"
          size="sm"
          placement="top"
          value={String(pageSize)}
          options={pageSizeOptions.map(size => ({ value: String(size), label: `每页 ${size} ${unit}` }))}
          onChange={size => onPageSize(Number(size))}
        />
      )}
      共 {total} {unit}
      {(!pages.compact || total > pageSize) && <Pagination {...pages} onChange={onPage} />}
    </div>
  );
}
