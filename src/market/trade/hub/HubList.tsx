/*
 * Gives the hub's tabs their paged lists: useHubPages reads one page at a time and HubList draws
 * the result. A page choice is stored with the loader it was made for, so a change of filter needs
 * no reset by the caller. The result carries the page number it was asked for, which lets the hook
 * tell an empty current page from an older answer and step back.
 */
import { Store } from 'lucide-react';
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { HubPager, HubPagerHeader } from '@/account/hub/widgets/pagers';
import { useLoader } from '@/account/useLoader';
import { errorMessage } from '@/common/errors';
import { sendWindowEvent } from '@/common/windowEvents';
import type { PlazaTab } from '@/console/events';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { marketChanges } from '../../changes';
import type { Page } from '../../records';
import type { PageQuery } from '../../requests/query';

export const hubPageSize = 20;

/** A list in pages. It begins at its first page when `load` changes, so keep that stable. */
export function useHubPages<List extends Page<unknown>>(load: (range: Required<PageQuery>) => Promise<List>) {
  // The function sits inside an object because React would call a bare function given to useState
  // as an initializer.
  const [chosen, choose] = useState({ page: 1, of: load });
  // A choice made for another loader counts as page 1 in this very render, so no request goes out
  // for the old page number under the new filter.
  const page = chosen.of === load ? chosen.page : 1;
  const list = useLoader(
    useCallback(
      async () => ({ ...(await load({ page, page_size: hubPageSize })), number: page }),
      [load, page],
    ),
    marketChanges.add,
  );
  const setPage = (next: number) => choose({ page: next, of: load });
  const { data } = list;
  // The page's last row was taken away.
  const isPastEnd = page > 1 && data?.number === page && data.items.length === 0;
  // Goes back by at least one page, and further if the total says so: page 5 with a total of 41
  // gives min(4, 3) = 3. A total that still counts the missing rows can't hold the list on the
  // empty page.
  const lastPage = Math.max(1, Math.min(page - 1, Math.ceil((data?.total ?? 0) / hubPageSize)));
  useEffect(() => {
    if (isPastEnd) choose({ page: lastPage, of: load });
  }, [isPastEnd, lastPage, load]);
  return { ...list, page, setPage };
}

type HubPages<Row> = ReturnType<typeof useHubPages<Page<Row>>>;

export const ToPlaza = ({ tab }: { tab: PlazaTab }) => (
  <Button variant="secondary" onClick={() => sendWindowEvent('orvex_open_prompt_plaza', { tab })}>
    去广场看看
  </Button>
);

interface HubListProps<Row> {
  list: HubPages<Row>;
  emptyText: ReactNode;
  /** How something comes into the list: in words, or by a look at this tab of the plaza. */
  emptyHint?: string;
  /**
   * Takes precedence over emptyAction when both are given.
   */
  plazaTab?: PlazaTab;
  emptyAction?: ReactNode;
  failureText?: string;
  unit?: string;
  /**
   * Called straight from map, so the returned element must bring its own key.
   */
  children(row: Row): ReactNode;
}

/** The rows of a list, or why there are none. */
export function HubList<Row>({
  list,
  emptyText,
  emptyHint,
  plazaTab,
  emptyAction,
  failureText = '加载失败',
  unit,
  children,
}: HubListProps<Row>) {
  const { data, error, loading, reload, page, setPage } = list;
  // Checked before the data: an error takes the place of rows that were already loaded.
  if (error) {
    return <EmptyState size="sm" title={errorMessage(error, failureText)} onRetry={reload} />;
  }
  if (!data) return <EmptyState size="sm" icon={loading && <Spinner />} title="加载中…" />;
  if (data.items.length === 0) {
    return (
      <EmptyState
        icon={<Store />}
        title={emptyText}
        hint={emptyHint}
        actions={plazaTab ? <ToPlaza tab={plazaTab} /> : emptyAction}
      />
    );
  }
  const pager = { page, total: data.total, pageSize: hubPageSize, onPage: setPage };
  return (
    <>
      <HubPagerHeader {...pager} unit={unit} />
      <div className="cx-stack">{data.items.map(children)}</div>
      <HubPager {...pager} />
    </>
  );
}
