import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { maskSecrets } from '@/common/redact';
import { appendToLog, logFolder } from '../mainLog';

export type UpdateLog = (kind: 'error' | 'event' | 'install' | 'diagnose', text: string) => void;

export const updateLogPath = (userData: string) => join(logFolder(userData), 'update.log');

/** A log of its own, which users send when an update doesn't take. */
export const createUpdateLog =
  (userData: string): UpdateLog =>
  (kind, text) => {
    try {
      mkdirSync(logFolder(userData), { recursive: true });
      appendToLog(updateLogPath(userData), `${new Date().toISOString()} [${kind}] ${maskSecrets(text)}`);
    } catch {
      // A log that can't be written must not fail the update.
    }
  };
