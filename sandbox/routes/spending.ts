/*
 * Shows an account its spending as a list, as totals and by the hour, and takes the studio's
 * reports about generations. The reading routes share one filter over the site's rows. A report is
 * checked against its schema and kept; one that names templates then raises use counts in the
 * market and may add rebates.
 */
import { z } from 'zod';
import type { SandboxContext } from '../context';
import type { SandboxRequest } from '../router';
import { forUser, pageOf, succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';
import { logRows, type SpendingRow } from '../site/billing';
import { addRebate } from '../site/rewards';
import type { SiteUser } from '../site/state';

const reference = z.string().min(1);

const spendRecord = z.strictObject({
  generation_ref: reference,
  system_id: reference,
  category: z.enum(['image', 'video', 'audio', 'other']),
  model_name: z.string(),
  at: z.number().int(),
});

/**
 * The keys are the route paths, and each schema is strict, so a report with an unknown field is
 * refused.
 */
const reports = {
  '/api/spend/records': z.strictObject({ records: z.array(spendRecord).min(1).max(10) }),
  '/api/rebate/attributions': z.strictObject({
    generation_ref: reference,
    template_ids: z.array(reference),
    asset_hashes: z.array(z.hash('sha256')).min(1).max(50).optional(),
  }),
};

/** Between "%" signs a part of the name is enough. */
const isLike = (name: string, pattern: string) =>
  /^%.*%$/.test(pattern) ? name.includes(pattern.slice(1, -1)) : ['', name].includes(pattern);

/** An account's spending on generations, and the studio's report about each of them. */
export function addSpendingRoutes({ router, site, market }: SandboxContext): void {
  /** The rows that a request asks for, the newest first. */
  function rowsOf<Row extends Omit<SpendingRow, 'type'> & { type: number }>(
    rows: readonly Row[],
    user: SiteUser,
    { query }: SandboxRequest,
  ) {
    // Both bounds are inclusive Unix seconds. A missing start becomes 0, and a missing or zero end
    // becomes Infinity, so neither cuts anything off.
    const from = Number(query.get('start_timestamp'));
    const until = Number(query.get('end_timestamp')) || Infinity;
    // A missing, empty or '0' parameter lets every row through: type=0 keeps all types, type=2
    // only rows of type 2.
    const fits = (name: string, value: string | number) =>
      ['', '0', String(value)].includes(query.get(name) ?? '');
    return rows
      .filter(row => row.userId === user.id && row.created_at >= from && row.created_at <= until)
      .filter(
        row =>
          fits('type', row.type) &&
          isLike(row.model_name, query.get('model_name') ?? '') &&
          fits('token_name', row.token_name),
      )
      .map(({ userId: _, ...row }) => row)
      .reverse();
  }
  const on = (path: string, answer: (rows: ReturnType<typeof rowsOf>, query: URLSearchParams) => unknown) =>
    router.on(
      `GET ${path}`,
      forUser(site, (user, request) => succeed(answer(rowsOf(site.spending, user, request), request.query))),
    );

  router.on(
    'GET /api/log/self',
    forUser(site, (user, request) =>
      succeed(pageOf(rowsOf(logRows(site.spending), user, request), request.query)),
    ),
  );
  // The rate counts rows from the last 60 seconds among those that passed the request's filters.
  on('/api/log/self/stat', rows => ({
    quota: rows.reduce((sum, row) => sum + row.quota, 0),
    rpm: rows.filter(row => row.created_at > Date.now() / 1000 - 60).length,
    tpm: 0,
  }));
  on('/api/data/self', rows => {
    const buckets = new Map<
      string,
      { created_at: number; model_name: string; count: number; quota: number }
    >();
    // Rows arrive newest first. Turning them round makes the map, which keeps insertion order,
    // return the oldest bucket first.
    for (const { created_at: at, model_name, quota } of rows.toReversed()) {
      // Rounds down to the full hour: 7300 and 10000 both fall into the bucket 7200.
      const hour = at - (at % 3600);
      const key = `${hour} ${model_name}`;
      const { count = 0, quota: spent = 0 } = buckets.get(key) ?? {};
      buckets.set(key, { created_at: hour, model_name, count: count + 1, quota: spent + quota });
    }
    return [...buckets.values()];
  });

  /** A generation credits the authors of the shared works that it was made with, once. */
  function creditAuthors(
    user: SiteUser,
    { generation_ref: id, template_ids }: { generation_ref: string; template_ids: string[] },
  ) {
    // The generation is marked before any work is credited, so a repeated report changes nothing,
    // even if it names other templates.
    if (market.attributions.has(id)) return;
    market.put('attributions', { id });
    // The set counts a template once however often it is listed. Unknown works and the user's own
    // are skipped; other works gain a use, but only free ones with an author earn a rebate.
    for (const template of new Set(template_ids)) {
      const work = market.works.get(template);
      if (!work || work.author === user.id) continue;
      work.stats.use_count++;
      market.put('works', work);
      if (work.kind === 'free' && work.author) addRebate(site, work.author, work);
    }
  }

  const { forAccount } = createAdminAccess(site);
  for (const [path, schema] of Object.entries(reports)) {
    const answer = forAccount((user, request) => {
      const { data: report, error } = schema.safeParse(request.json());
      if (error) return adminFailure(400, 'INVALID_PARAMS', z.prettifyError(error));
      // Keeps the newest 100 reports: the last 99 and this one.
      site.reports = [...site.reports.slice(-99), { path, report }];
      if ('template_ids' in report) creditAuthors(user, report);
      return succeed();
    });
    router.on(`POST ${path}`, answer);
  }
}
