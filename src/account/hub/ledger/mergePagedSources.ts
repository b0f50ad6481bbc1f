import { errorMessage } from '@/common/errors';

export type LedgerSource = 'checkin' | 'rebate' | 'topup' | 'consume' | 'credit';

export interface LedgerEntry {
  /** The source, ":" and the source's own id. */
  id: string;
  /** Unix seconds. */
  ts: number;
  source: LedgerSource;
  /** Income is positive. */
  quota: number;
  label: string;
  detail?: string;
  ref?: { kind: 'template' | 'topup'; id: string };
}

export interface LedgerSourceSpec {
  source: LedgerSource;
  /** Asked for page 1, 2, 3… in turn; pages come newest first, and an empty one is the end. */
  fetchPage(page: number): Promise<LedgerEntry[]>;
}

export interface LedgerBatch {
  entries: LedgerEntry[];
  errors: { source: LedgerSource; message: string }[];
  done: boolean;
}

/** Names a page by its rows, to tell when a site ignores the page number and answers the same again. */
export const pageSignature = (rows: { id: string | number }[]): string =>
  String(rows.map(row => row.id).sort());

/** Joins paged sources into one stream, newest first; of two equally new entries the earlier source's comes first. */
export function mergePagedSources(specs: LedgerSourceSpec[]) {
  const readers = specs.map(spec => ({ spec, buffer: [] as LedgerEntry[], page: 1, last: '', ended: false }));
  const handedOut = new Set<string>();

  async function refill(reader: (typeof readers)[number], errors: LedgerBatch['errors']) {
    if (reader.buffer.length > 0 || reader.ended) return;
    try {
      const page = await reader.spec.fetchPage(reader.page++);
      const signature = pageSignature(page);
      reader.ended = page.length === 0 || signature === reader.last;
      reader.last = signature;
      if (!reader.ended) reader.buffer = page.toSorted((a, b) => b.ts - a.ts);
    } catch (error) {
      reader.ended = true;
      errors.push({ source: reader.spec.source, message: errorMessage(error, '请求失败') });
    }
  }

  function takeNewest(): LedgerEntry | undefined {
    const heads = readers.map(({ buffer }) => buffer[0]?.ts ?? -Infinity);
    return readers[heads.indexOf(Math.max(...heads))]?.buffer.shift();
  }

  return {
    /** Calls must not overlap. A source that fails is reported once, and the others go on. */
    async next(count: number): Promise<LedgerBatch> {
      const entries: LedgerEntry[] = [];
      const errors: LedgerBatch['errors'] = [];
      while (entries.length < count) {
        await Promise.all(readers.map(reader => refill(reader, errors)));
        const entry = takeNewest();
        if (!entry) break;
        if (!handedOut.has(entry.id)) entries.push(entry);
        handedOut.add(entry.id);
      }
      return { entries, errors, done: readers.every(({ ended, buffer }) => ended && buffer.length === 0) };
    },
  };
}
