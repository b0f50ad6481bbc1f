import { Pager, type PagerProps } from '@/kit/controls/Pager';
import { Pagination } from '@/kit/controls/Pagination';
import styles from './widgets.module.css';

/** Under a list. */
export const HubPager = ({ page, total, pageSize, onPage }: PagerProps) =>
  total > pageSize && (
    <Pagination {...{ page, total, pageSize }} compact className={styles.pager} onChange={onPage} />
  );

/** Above a list, with the number of its rows. */
export const HubPagerHeader = (pager: PagerProps) => (
  <Pager {...pager} compact className={styles.pagerHeader} />
);

/** Under a table. */
export const HubTablePager = (pager: PagerProps) => (
  <Pager {...pager} unit={pager.total >= 10_000 ? '条（超过 10000 仅显示 10000）' : '条'} />
);
