/*
 * Holds the price table of the account site, for React and for plain callers. The store opens with
 * the copy from the settings, and each sync replaces it in memory and then in the settings when
 * the version is new. `startPriceSync` runs the first sync and repeats it every ten minutes; a
 * failed one is logged and leaves the table as it was.
 */
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { accountSiteBaseUrl } from '@/account/site';
import { createSingleFlight } from '@/common/async';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { gatewayFetch } from '@/models/transport/gatewayFetch';
import { timeBootStep } from '@/platform/bootTiming';
import { type PriceTable, parsePriceTable } from './priceTable';

const log = createLog('frame-price');

const timeoutMs = 15_000;
const syncEveryMs = 600_000;

export async function fetchPriceTable(): Promise<PriceTable> {
  const response = await gatewayFetch(`${accountSiteBaseUrl()}/api/frame_price`, {
    signal: AbortSignal.timeout(timeoutMs),
  });
  if (!response.ok) throw new Error(`frame_price HTTP ${response.status}`);
  const body: unknown = await response.json();
  // The table's fields stand beside `success` in the body, so the body itself is parsed.
  const table = isRecord(body) && body.success === true && parsePriceTable(body);
  if (!table) throw new Error('frame_price invalid shape');
  return table;
}

/**
 * The stored copy passes through the same parser as a fetched one, so an unusable copy gives no
 * table instead of a broken one.
 */
const readCachedPriceTable = () =>
  parsePriceTable(readJsonSetting(settingsKeys.priceTable, isRecord, {}).response);

/** Starts with the stored copy, so that prices show before the first answer. */
export function createPriceTableStore(fetchTable: () => Promise<PriceTable>) {
  const table = createStore<PriceTable | undefined>(readCachedPriceTable);
  const flight = createSingleFlight<'table', void>();

  async function takeFetched(): Promise<void> {
    const fetched = await fetchTable();
    // An equal version keeps the present object, so subscribers see no change. An empty version
    // can't be compared and always replaces the table.
    if (fetched.version && fetched.version === table.getState()?.version) return;
    // `true` replaces the state instead of merging, so a field absent from the new table doesn't
    // linger from the old one.
    table.setState(fetched, true);
    writeJsonSetting(settingsKeys.priceTable, { response: fetched, fetched_at: new Date().toISOString() });
  }

  /** A failure keeps the present table. */
  const sync = () => flight.run('table', () => takeFetched().catch(error => log.warn('sync failed:', error)));
  return { table, sync };
}

const prices = createPriceTableStore(fetchPriceTable);

/** Keeps the table fresh. Answers how to stop. */
export function startPriceSync(): () => void {
  void timeBootStep('frame-price-sync', prices.sync);
  const timer = setInterval(prices.sync, syncEveryMs);
  // Ends the repetition only; a fetch that is under way still finishes and may update the table.
  return () => clearInterval(timer);
}

export const getPriceTable = (): PriceTable | undefined => prices.table.getState();

export const usePriceTable = (): PriceTable | undefined => useStore(prices.table);
