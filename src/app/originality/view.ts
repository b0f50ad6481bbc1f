/*
 * Turns a project's originality ledger into the numbers and labels that its window shows. The
 * ledger is summarized once into rows and totals; the rows are then grouped twice, by source and
 * by media kind, while the nodes, if given, add how many media are still on the canvas. No state
 * is kept between calls, and a missing ledger gives a complete view of zeros.
 */
import {
  countLiveEntries,
  formatOriginalityPct,
  type LedgerRow,
  ledgerGroupOf,
  summarizeOriginalityLedger,
} from '@/canvas/model/originality/ledger';
import {
  channelLabels,
  type MediaKind,
  type OriginalityGroup,
  type OriginalityLedger,
  originalityChannels,
  originalityGroupLabels,
} from '@/canvas/model/originality/records';
import type { CanvasNode } from '@/canvas/model/records';
import { mediaKindLabels } from '@/common/mediaTypes';

interface SourceRow {
  key: string;
  group: OriginalityGroup;
  channel: string;
  label: string;
  count: number;
}

interface KindRow {
  kind: MediaKind;
  label: string;
  generated: number;
  external: number;
}

/** What the window says of a project's originality. */
export interface OriginalityView {
  hasData: boolean;
  pctText: string;
  /** In hundredths of a percent. */
  pctBp: number;
  generated: number;
  external: number;
  /**
   * Generated and external together; the derived ones aren't in it.
   */
  total: number;
  derived: number;
  /** How many of the media are still on the canvas, and how many aren't. Missing where the nodes aren't known. */
  liveCounted?: number;
  deletedCount?: number;
  backfilled: boolean;
  byKind: KindRow[];
  bySource: SourceRow[];
  ownerHint?: string;
}

/**
 * The sources are sorted by the order of these keys, so moving a label in that record moves its
 * rows in the window.
 */
const groups = Object.keys(originalityGroupLabels) as OriginalityGroup[];
const kinds = Object.keys(mediaKindLabels) as MediaKind[];

/**
 * A channel that isn't listed gets -1 and so comes before the listed ones of its group.
 */
const placeOf = (channel: string) => (originalityChannels as readonly string[]).indexOf(channel);

/** One row for each way that media came by, whatever their kind. */
export function groupOriginalitySources(rows: readonly LedgerRow[]): SourceRow[] {
  const sources = new Map<string, SourceRow>();
  for (const row of rows) {
    const { channel } = row;
    const group = ledgerGroupOf(row);
    const key = `${group}|${channel}`;
    // Rows that differ only in kind meet in one source: an image and a video, both generated on
    // the canvas, make one row of 2.
    const count = (sources.get(key)?.count ?? 0) + row.count;
    // A newer version may know more of them.
    sources.set(key, { key, group, channel, label: channelLabels[channel] ?? channel, count });
  }
  return [...sources.values()].sort(
    (a, b) => groups.indexOf(a.group) - groups.indexOf(b.group) || placeOf(a.channel) - placeOf(b.channel),
  );
}

function countKinds(rows: readonly LedgerRow[]): KindRow[] {
  // Each kind gets a row even when it has nothing, in the order of the labels. Derived media are
  // counted in neither column.
  return kinds.map(kind => {
    const count = (group: OriginalityGroup) =>
      rows
        .filter(row => row.kind === kind && ledgerGroupOf(row) === group)
        .reduce((sum, row) => sum + row.count, 0);
    return {
      kind,
      label: mediaKindLabels[kind],
      generated: count('generated'),
      external: count('external'),
    };
  });
}

function describeOwner(creator: number | undefined, userApiId: number | undefined): string | undefined {
  // There is a hint only if both IDs are known and differ: a 0, a missing ID or a negative account
  // ID gives none.
  if (!creator || !userApiId || userApiId < 0 || creator === userApiId) return undefined;
  return `本项目归属 ID ${creator}（非当前登录账号），后台统计仍记在该账号名下`;
}

export function buildOriginalityView(
  ledger: OriginalityLedger | null | undefined,
  currentUserApiId?: number,
  nodes?: readonly CanvasNode[],
): OriginalityView {
  const { rows, ...counts } = ledger
    ? summarizeOriginalityLedger(ledger)
    : { rows: [], total: 0, generated: 0, external: 0, derived: 0, pctBp: 0 };
  // Without a ledger or nodes this is null or undefined, and the spread below then adds neither
  // count. That keeps unknown apart from zero.
  const live = ledger && nodes && countLiveEntries(nodes, ledger);
  return {
    ...counts,
    ...(live && { liveCounted: live.liveCounted, deletedCount: live.deleted }),
    hasData: counts.total > 0,
    pctText: counts.total > 0 ? formatOriginalityPct(counts.pctBp) : '—',
    backfilled: ledger?.backfilledAt !== undefined,
    byKind: countKinds(rows),
    bySource: groupOriginalitySources(rows),
    ownerHint: describeOwner(ledger?.createdByApiId, currentUserApiId),
  };
}
