/*
 * Keeps the page's force-upgrade record in a JSON file in the user data folder and offers channels
 * to read, write and clear it. The same shape check guards both directions, so a damaged file
 * reads as null and a malformed record is never written.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { ForceUpgradeCache } from '@/common/bridge/updateApi';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { readRecordFile, writeRecordFile } from './recordFile';

const log = createLog('ForceUpgrade');

/**
 * Number.isFinite doesn't convert, so a checkedAt of "5" is refused as well as NaN, zero and
 * negative times.
 */
const isCache = (value: unknown): value is ForceUpgradeCache =>
  isRecord(value) &&
  typeof value.minRequiredVersion === 'string' &&
  Number.isFinite(value.checkedAt) &&
  Number(value.checkedAt) > 0;

/** Kept by the host, so that clearing the page's data doesn't lift the block. */
export function registerForceUpgradeHandlers(channels: ChannelRegistry, { paths }: HostServices): void {
  const file = join(paths.userData, 'force-upgrade.json');
  const logged = (what: string) => ({ report: (error: unknown) => log.error(`${what} failed:`, error) });
  channels.handle('readForceUpgradeCache', () => {
    const cache = readRecordFile(file);
    return isCache(cache) ? cache : null;
  });
  channels.handle(
    'writeForceUpgradeCache',
    resultOf((cache: ForceUpgradeCache) => {
      if (!isCache(cache)) throw new Error('参数无效');
      writeRecordFile(file, cache);
    }, logged('write-cache')),
  );
  // With force, clearing a record that doesn't exist succeeds too.
  channels.handle(
    'clearForceUpgradeCache',
    resultOf(() => rmSync(file, { force: true }), logged('clear-cache')),
  );
}
