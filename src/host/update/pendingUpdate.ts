import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { PendingUpdate } from '@/common/bridge/updateApi';
import { readRecordFile, writeRecordFile } from './recordFile';

/** The record only serves advice and reports: an update goes on without it. */
function tryTo(change: () => void): void {
  try {
    change();
  } catch {}
}

/** Remembers a downloaded update, and the attempts to install it, until the page has seen it run. */
export function createPendingUpdateStore(userData: string) {
  const file = join(userData, 'pending-update.json');
  const store = (record: PendingUpdate) => tryTo(() => writeRecordFile(file, record));

  function read(): PendingUpdate | null {
    const { version, downloadedAt, installAttempts, lastAttemptAt } = readRecordFile(file);
    if (typeof version !== 'string' || !version) return null;
    return {
      version,
      downloadedAt: Number(downloadedAt) || 0,
      installAttempts: Number(installAttempts) || 0,
      lastAttemptAt: Number(lastAttemptAt) || 0,
    };
  }

  return {
    read,
    /** A second download of the same version keeps the count of attempts. */
    write(version: string, downloadedAt: number): void {
      if (read()?.version !== version) store({ version, downloadedAt, installAttempts: 0, lastAttemptAt: 0 });
    },
    /** Answers the number of this attempt; 0 without a record. */
    markInstallAttempt(time: number): number {
      const record = read();
      if (!record) return 0;
      store({ ...record, installAttempts: record.installAttempts + 1, lastAttemptAt: time });
      return record.installAttempts + 1;
    },
    clear: () => tryTo(() => rmSync(file, { force: true })),
  };
}

export type PendingUpdateStore = ReturnType<typeof createPendingUpdateStore>;
