import { randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Names the agent's page. It stays the same, since what the page stores belongs to its name. */
export function readOrMakePageKey(file: string): string {
  try {
    const kept = readFileSync(file, 'utf8');
    if (/^[0-9a-f]{32}$/.test(kept)) return kept;
  } catch {
    // The first start.
  }
  const made = randomBytes(16).toString('hex');
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, made, { mode: 0o600 });
  return made;
}
