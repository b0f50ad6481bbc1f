import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { RecordStore } from './records';

export interface CloudProject {
  id: string;
  name: string;
  rev: number;
  bodyKey: string;
  thumbnailHash?: string;
  updatedAt: string;
  sizeBytes: number;
  /** A project that comes back under its id goes on counting: no device takes its old revision for the new one. */
  isDeleted?: boolean;
}

/** An account's media, projects and records in the cloud. The bytes lie in the object storage. */
export interface AccountCloud {
  /** Where each medium was to be put, by hash. */
  media: Record<string, { key: string; ext: string }>;
  projects: CloudProject[];
  stores: Record<string, RecordStore>;
}

export type Cloud = ReturnType<typeof openCloud>;

function read(file: string | undefined): Record<number, AccountCloud> {
  try {
    return file ? JSON.parse(readFileSync(file, 'utf8')) : {};
  } catch {
    return {};
  }
}

/** The accounts' clouds as they were when the sandbox last ran with this file; without a file they start empty. */
export function openCloud(file?: string) {
  let accounts = read(file);

  function save() {
    if (!file) return;
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(`${file}.tmp`, JSON.stringify(accounts), { mode: 0o600 });
    renameSync(`${file}.tmp`, file);
  }

  return {
    of(userId: number): AccountCloud {
      accounts[userId] ??= { media: {}, projects: [], stores: {} };
      return accounts[userId];
    },
    /** Called after each change, before the request is answered. */
    save,
    clear() {
      accounts = {};
      save();
    },
  };
}
