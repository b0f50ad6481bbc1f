import { quotaOf } from '../../wallet/checkin/awards';
import { checkinApi } from '../../wallet/checkin/checkinApi';
import { endOfDay, monthKeyOf } from '../../wallet/dates';
import { fetchShareRebates, secondsOf } from '../../wallet/rebates/rebateApi';
import { accountUsageClient, type LogRow, logTypes, rowsPerPage } from '../usageClient';
import { type LedgerEntry, type LedgerSourceSpec, pageSignature } from './mergePagedSources';

const site = { getCheckins: checkinApi.getStatus, fetchShareRebates, ...accountUsageClient };

type Site = typeof site;

/** The search for earlier check-ins gives up after so many months without one. */
const longestPause = 12;

const tidy = (text?: string) => text?.replace(/\s+/g, ' ').trim() || undefined;

/** The site tells of one month at a time: a page is the next earlier month that has check-ins. */
function checkinSource({ getCheckins }: Site): LedgerSourceSpec {
  const now = new Date();
  let monthsBack = 0;
  let found = 0;
  let total = Infinity;
  async function fetchPage(): Promise<LedgerEntry[]> {
    for (let pause = 0; found < total && pause <= longestPause; pause++) {
      const month = monthKeyOf(new Date(now.getFullYear(), now.getMonth() - monthsBack++));
      const { stats } = await getCheckins({ month });
      const records = stats?.records ?? [];
      total = stats?.total_checkins ?? 0;
      found += records.length;
      if (records.length === 0) continue;
      return records.map(record => ({
        id: `checkin:${record.checkin_date}`,
        // The hour of a check-in isn't known, so it leads its day.
        ts: endOfDay(record.checkin_date),
        source: 'checkin',
        quota: quotaOf(record),
        label: '每日签到',
      }));
    }
    return [];
  }
  return { source: 'checkin', fetchPage };
}

function rebateSource({ fetchShareRebates }: Site): LedgerSourceSpec {
  async function fetchPage(page: number): Promise<LedgerEntry[]> {
    const legs = page === 1 ? (await fetchShareRebates()).legs : [];
    return legs
      .filter(leg => leg.status === 'claimed')
      .map(leg => ({
        id: `rebate:${leg.id}`,
        ts: secondsOf(leg.created_at),
        source: 'rebate',
        quota: leg.amount,
        label: '分享返佣',
        detail: tidy(leg.title),
        ref: { kind: 'template', id: leg.template_id },
      }));
  }
  return { source: 'rebate', fetchPage };
}

/** Reads on past pages of unpaid orders, behind which older paid ones may stand. */
function topupSource({ getTopupHistory }: Site): LedgerSourceSpec {
  let sitePage = 1;
  let last = '';
  async function fetchPage(): Promise<LedgerEntry[]> {
    const { items } = await getTopupHistory({ p: sitePage++, page_size: rowsPerPage });
    if (items.length === 0 || pageSignature(items) === last) return [];
    last = pageSignature(items);
    const paid = items.filter(order => order.status === 'success');
    if (paid.length === 0) return fetchPage();
    return paid.map(order => ({
      id: `topup:${order.id}`,
      ts: order.complete_time || order.create_time,
      source: 'topup',
      quota: order.amount,
      label: '充值',
      ref: { kind: 'topup', id: String(order.id) },
    }));
  }
  return { source: 'topup', fetchPage };
}

/** Rows of one type of the site's log. What a failed generation has cost is credited back by a row of its own. */
const logSource =
  (
    source: 'consume' | 'credit',
    type: number,
    describe: (row: LogRow) => Pick<LedgerEntry, 'quota' | 'label'>,
  ) =>
  ({ getConsumptionLog }: Site): LedgerSourceSpec => ({
    source,
    async fetchPage(p) {
      const { items } = await getConsumptionLog({ p, page_size: rowsPerPage, type });
      return items
        .filter(row => row.type === type)
        .map(row => ({
          id: `${source}:${row.id}`,
          ts: row.created_at,
          source,
          detail: tidy(row.channel_name),
          ...describe(row),
        }));
    },
  });
const consumeSource = logSource('consume', logTypes.spent, ({ quota }) => ({
  quota: -quota,
  label: '生成消费',
}));
const creditSource = logSource('credit', logTypes.creditedBack, ({ quota }) => ({
  quota: Math.abs(quota),
  label: '退回',
}));

/** The ledger's sources for one reading from the top: they remember how far they have come. */
export const buildLedgerSources = (given: Partial<Site> = {}): LedgerSourceSpec[] =>
  [checkinSource, rebateSource, topupSource, consumeSource, creditSource].map(source =>
    source({ ...site, ...given }),
  );
