import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

interface StoredObject {
  bytes: Uint8Array;
  type: string;
}

/** The studio's uploads, by bucket and key. */
export interface ObjectStore {
  get(name: string): StoredObject | undefined;
  has(name: string): boolean;
  set(name: string, object: StoredObject): unknown;
  delete(name: string): unknown;
  clear(): void;
}

/**
 * Keeps each object as a file: a line with its type, then its bytes. Without a folder, objects end with the sandbox.
 */
export function openObjectStore(folder?: string): ObjectStore {
  if (!folder) return new Map<string, StoredObject>();
  // A key comes from outside and is never used as a path.
  const fileOf = (name: string) => join(folder, createHash('sha256').update(name).digest('hex'));
  const has = (name: string) => existsSync(fileOf(name));
  return {
    has,
    get(name) {
      if (!has(name)) return undefined;
      const content = readFileSync(fileOf(name));
      const end = content.indexOf('\n');
      return { type: content.toString('utf8', 0, end), bytes: content.subarray(end + 1) };
    },
    set(name, { type, bytes }) {
      const file = fileOf(name);
      mkdirSync(folder, { recursive: true });
      writeFileSync(`${file}.tmp`, Buffer.concat([Buffer.from(`${type}\n`), bytes]), { mode: 0o600 });
      renameSync(`${file}.tmp`, file);
    },
    delete: name => rmSync(fileOf(name), { force: true }),
    clear: () => rmSync(folder, { recursive: true, force: true }),
  };
}
