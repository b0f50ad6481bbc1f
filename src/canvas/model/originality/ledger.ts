import type { CanvasNode } from '../records';
import { resolveNodeOriginality } from './nodeOriginality';
import type { LedgerEntry, OriginalityGroup, OriginalityLedger } from './records';

export interface LedgerRow extends Omit<LedgerEntry, 'at'> {
  count: number;
}

export interface LedgerSummary {
  /** All counted media: the generated and the external ones. */
  total: number;
  generated: number;
  external: number;
  /** Local edits, which count on neither side. */
  derived: number;
  /** The generated share, in hundredths of a percent. */
  pctBp: number;
  rows: LedgerRow[];
}

export function ledgerGroupOf({
  channel,
  origin,
}: Pick<LedgerEntry, 'channel' | 'origin'>): OriginalityGroup {
  if (channel === 'local-edit') return 'derived';
  return origin === 'generated' ? 'generated' : 'external';
}

export function summarizeOriginalityLedger(ledger: OriginalityLedger): LedgerSummary {
  const counts: Record<OriginalityGroup, number> = { generated: 0, external: 0, derived: 0 };
  const rows = new Map<string, LedgerRow>();
  for (const { origin, kind, channel } of Object.values(ledger.entries)) {
    counts[ledgerGroupOf({ origin, channel })] += 1;
    const key = `${origin} ${kind} ${channel}`;
    const row = rows.get(key) ?? { origin, kind, channel, count: 0 };
    row.count += 1;
    rows.set(key, row);
  }
  const total = counts.generated + counts.external;
  const pctBp = total === 0 ? 0 : Math.round((counts.generated * 10000) / total);
  return { total, ...counts, pctBp, rows: [...rows.values()] };
}

/** The generated share in hundredths of a per cent. Without counted media there is none, so that no 0 % shows. */
export function ledgerPctBp(ledger: OriginalityLedger | null | undefined): number | undefined {
  if (!ledger) return undefined;
  const { total, pctBp } = summarizeOriginalityLedger(ledger);
  return total > 0 ? pctBp : undefined;
}

export function formatOriginalityPct(pctBp: number): string {
  return `${pctBp / 100}%`;
}

/** How many of the counted entries still have their media on the canvas. */
export function countLiveEntries(
  nodes: readonly CanvasNode[],
  ledger: OriginalityLedger,
): { liveCounted: number; deleted: number } {
  const live = new Set(nodes.map(node => resolveNodeOriginality(node)?.ledgerKey));
  let liveCounted = 0;
  let deleted = 0;
  for (const [key, entry] of Object.entries(ledger.entries)) {
    if (ledgerGroupOf(entry) === 'derived') continue;
    if (live.has(key)) liveCounted += 1;
    else deleted += 1;
  }
  return { liveCounted, deleted };
}

export interface ReconcileRequest {
  /** The project's system id, when it has one. */
  systemId?: string;
  ledger: OriginalityLedger | null;
  nodes: readonly CanvasNode[];
  makeId: () => string;
  now: number;
  currentUserApiId?: number;
}

/** Brings the ledger up to date with the canvas. Without any news the ledger itself comes back. */
export function reconcileOriginalityLedger(request: ReconcileRequest): {
  ledger: OriginalityLedger;
  changed: boolean;
} {
  const { ledger: given, nodes, now } = request;
  const base = given?.systemId ? given : withSystemId(request);
  const news = new Map<string, LedgerEntry>();
  // The first of several copies speaks for their entry. If each could, two that differ would change it forever.
  const spoken = new Set<string>();
  for (const node of nodes) {
    const record = node.data.status === 'error' ? null : resolveNodeOriginality(node);
    if (!record || spoken.has(record.ledgerKey)) continue;
    const { ledgerKey, origin, kind, channel } = record;
    spoken.add(ledgerKey);
    const entry = Object.hasOwn(base.entries, ledgerKey) ? base.entries[ledgerKey] : undefined;
    if (!entry) news.set(ledgerKey, { origin, kind, channel, at: now });
    else if (entry.origin !== origin || entry.channel !== channel) {
      news.set(ledgerKey, { ...entry, origin, channel });
    }
  }
  if (news.size === 0) return { ledger: base, changed: base !== given };
  const ledger = { ...base, entries: { ...base.entries, ...Object.fromEntries(news) } };
  return { ledger: given ? ledger : { ...ledger, backfilledAt: now }, changed: true };
}

function withSystemId({ ledger, systemId, makeId, currentUserApiId }: ReconcileRequest): OriginalityLedger {
  const id = systemId || makeId();
  if (ledger) return { ...ledger, systemId: id };
  const created: OriginalityLedger = { version: 1, systemId: id, entries: {} };
  return currentUserApiId && currentUserApiId > 0
    ? { ...created, createdByApiId: currentUserApiId }
    : created;
}
