import { listPages } from './pageList';
import './pagination.css';

export interface PaginationProps {
  page: number;
  /** How many entries there are on all pages. */
  total: number;
  pageSize: number;
  onChange: (page: number) => void;
  className?: string;
  /** Shows only the current page and the number of pages between the arrows. */
  compact?: boolean;
  /** As `compact`, with words in place of the arrows. */
  worded?: boolean;
}

export function Pagination(props: PaginationProps) {
  const { page, total, pageSize, onChange, className, compact, worded } = props;
  const pages = Math.max(1, Math.ceil(total / (pageSize > 0 ? pageSize : 1)));
  const clamp = (wanted: number) => Math.min(Math.max(wanted, 1), pages);
  const current = clamp(page);
  const goTo = (wanted: number) => {
    if (clamp(wanted) !== current) onChange(clamp(wanted));
  };
  return (
    <nav className={`cx-page ${className ?? ''}`} aria-label="分页">
      <button type="button" aria-label="上一页" disabled={current === 1} onClick={() => goTo(current - 1)}>
        {worded ? '上一页' : '‹'}
      </button>
      {compact || worded ? (
        <span className="cx-page-count" aria-live="polite">
          {current} / {pages}
        </span>
      ) : (
        listPages(current, pages).map((entry, index) =>
          entry === 'gap' ? (
            <span key={`gap-${index}`} className="cx-page-gap">
              …
            </span>
          ) : (
            <button
              key={entry}
              type="button"
              className={entry === current ? 'cur' : undefined}
              aria-current={entry === current ? 'page' : undefined}
              onClick={() => goTo(entry)}
            >
              {entry}
            </button>
          ),
        )
      )}
      <button
        type="button"
        aria-label="下一页"
        disabled={current === pages}
        onClick={() => goTo(current + 1)}
      >
        {worded ? '下一页' : '›'}
      </button>
    </nav>
  );
}
