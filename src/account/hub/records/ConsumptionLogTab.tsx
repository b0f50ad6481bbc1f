/*
 * Shows the spending log as a filtered, paged table, with the credits of the same time range mixed
 * in by time. One filter object drives it all: the controls change it, the change makes a new load
 * function for the loader, and the rows come back merged from two requests. Columns that make
 * sense for spending alone show a dash on other rows, and the pager counts spending alone.
 */
import { useCallback, useState } from 'react';
import { type Column, Table } from '@/kit/lists/Table';
import { Badge } from '@/kit/status/Badge';
import { useLoader } from '../../useLoader';
import { type CurrencyDisplay, formatQuota, useCurrencyDisplay } from '../../wallet/currency';
import { formatUnixTime } from '../../wallet/dates';
import { accountUsageClient, type LogRow, logTypes, rowsPerPage } from '../usageClient';
import { HubTablePager } from '../widgets/pagers';
import { FilterField, LoadFailure, RefreshButton } from './pieces';
import styles from './records.module.css';
import { TimeRangePicker } from './TimeRangePicker';
import { daySeconds, rangeForPreset, spanOf, type TimeRange } from './timeRange';

interface LogFilter {
  page: number;
  range: TimeRange;
  model: string;
  token: string;
}

/** A page of spending, and among it all that was credited back in the range. */
async function loadLog({ page, range, model, token }: LogFilter) {
  // Worked out once for both requests, because a preset's end is the current moment and two calls
  // could give different spans.
  const span = spanOf(range);
  // Either request failing fails the whole load. The credits take neither the page nor the model
  // or token filter, so they come along with each page of spending. An empty model stays empty
  // instead of turning into "%%", while "abc" is sent as "%abc%".
  const [spent, creditedBack] = await Promise.all([
    accountUsageClient.getConsumptionLog({
      p: page,
      page_size: rowsPerPage,
      type: logTypes.spent,
      ...span,
      model_name: model && `%${model}%`,
      token_name: token,
    }),
    accountUsageClient.getConsumptionLog({ p: 1, page_size: 200, type: logTypes.creditedBack, ...span }),
  ]);
  // The two lists arrive separately, so they are sorted again as one, newest first.
  const rows = [...spent.items, ...creditedBack.items].sort((a, b) => b.created_at - a.created_at);
  // The total leaves the credits out, since the pager steps through pages of spending. A page can
  // therefore show more rows than rowsPerPage.
  return { rows, total: spent.total };
}

const isSpending = (row: LogRow) => row.type === logTypes.spent;
const isCredit = (row: LogRow) => row.type === logTypes.creditedBack;
/**
 * Wraps a cell's text function so that rows other than spending get a dash and the function is
 * never run on them.
 */
const ofSpending = (text: (row: LogRow) => string) => (row: LogRow) => (isSpending(row) ? text(row) : '—');

const typeChip = (row: LogRow) => (
  <Badge tone="status" status={isCredit(row) ? 'ok' : 'idle'}>
    {isCredit(row) ? '退回' : isSpending(row) ? '消费' : '其他'}
  </Badge>
);

function columnsOf({ start, end }: TimeRange, display: CurrencyDisplay): Column<LogRow>[] {
  // The date is left out when the range is shorter than a day. On a day of 24 hours "yesterday"
  // spans 86,399 seconds and shows times only, while "24h" spans exactly 86,400 and shows dates
  // too.
  const timeFormat = end - start >= daySeconds ? 'datetime-short' : 'time';
  // A credit gets its plus sign here, so the absolute value is taken first: a quota of -50 and one
  // of 50 look the same.
  const amount = (row: LogRow) =>
    isCredit(row) ? (
      <ins className={styles.credit}>+{formatQuota(Math.abs(row.quota), display)}</ins>
    ) : (
      formatQuota(row.quota, display)
    );
  return [
    { title: '时间', width: '9.5em', cell: row => formatUnixTime(row.created_at, timeFormat) },
    { title: '类型', width: '6em', cell: typeChip },
    { title: '模型', cell: ofSpending(row => row.model_name) },
    { title: '令牌', width: '7em', cell: ofSpending(row => row.token_name) },
    {
      title: '输入/输出',
      width: '8em',
      cell: ofSpending(row => `${row.prompt_tokens} / ${row.completion_tokens}`),
    },
    { title: '耗时', width: '4.5em', cell: ofSpending(row => `${row.use_time}s`) },
    { title: '额度', width: '7em', isAmount: true, cell: amount },
    { title: '摘要', cell: row => (isSpending(row) || isCredit(row) ? row.content : '—') },
  ];
}

export function ConsumptionLogTab() {
  const display = useCurrencyDisplay();
  const [filter, setFilter] = useState<LogFilter>(() => ({
    page: 1,
    range: rangeForPreset('7d'),
    model: '',
    token: '',
  }));
  // The order of the spread matters: a new range, model or token goes back to page 1, while the
  // pager's own page comes last and overrides that 1.
  const change = (changed: Partial<LogFilter>) => setFilter(last => ({ ...last, page: 1, ...changed }));
  // The callback keeps its identity until the filter changes, so a render for another reason
  // doesn't hand the loader a new function.
  const log = useLoader(useCallback(() => loadLog(filter), [filter]));
  // Rows are withheld while loading, because the columns already follow the new filter and would
  // format the old rows by the new range.
  return (
    <>
      <TimeRangePicker value={filter.range} onChange={range => change({ range })} applyLabel="搜索" />
      <div className={`cx-row cx-wrap ${styles.controls}`}>
        <FilterField label="模型名" applied={filter.model} onApply={model => change({ model })} />
        <FilterField label="令牌" applied={filter.token} onApply={token => change({ token })} />
        <RefreshButton {...log} />
      </div>
      <LoadFailure error={log.error} />
      <Table
        {...log}
        keyOf={({ id }) => id}
        columns={columnsOf(filter.range, display)}
        rows={log.loading ? undefined : log.data?.rows}
        emptyText="该时段无记录"
      />
      <HubTablePager
        page={filter.page}
        total={log.data?.total ?? 0}
        pageSize={rowsPerPage}
        onPage={page => change({ page })}
      />
    </>
  );
}
