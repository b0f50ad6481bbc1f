import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createUpdateLog, updateLogPath } from './updateLog';

test('a full log gives way to a new one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'update-log-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, 'logs'));
  writeFileSync(updateLogPath(folder), Buffer.alloc(5 * 1024 * 1024));
  for (const text of ['a', 'b']) createUpdateLog(folder)('event', text);
  expect(readdirSync(join(folder, 'logs')).sort()).toEqual(['update.log', 'update.old.log']);
  expect(statSync(updateLogPath(folder)).size).toBeLessThan(200);
});
